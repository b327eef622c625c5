/*
 * Checks that a path is cut at its last slash and the rest at its last dot, not at a folder's dot.
 */
import { expect, test } from 'vitest'
import { documentName } from './documentName'

test.each([
  ['http://files/合同/二期/施工合同.docx', '施工合同', '.docx'],
  ['v1.2/图纸.final.PDF', '图纸.final', '.PDF'],
  ['http://files.example/说明', '说明', ''],
  ['', '', ''],
])('the document at "%s" is called "%s" with "%s"', (file, name, extension) => {
  expect(documentName(file)).toEqual({ name, extension })
})
