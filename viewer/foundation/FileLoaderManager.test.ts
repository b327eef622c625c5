/*
 * Registers loaders under clashing ids and extensions and checks which one wins, before and after
 * the first is removed.
 */
import { expect, test } from 'vitest'
import { FileLoader } from './FileLoader'
import { FileLoaderManager } from './FileLoaderManager'

test('the first loader keeps its id and its extension', () => {
  class First extends FileLoader {}
  class Second extends FileLoader {}
  // Taking the methods off the object works because they use the module's map and not `this`.
  const { registerFileLoader, getFileLoader, getFileLoaderForExtension, unregisterFileLoader } =
    FileLoaderManager
  expect([registerFileLoader('a', ['VKT'], First), registerFileLoader('a', ['q2d'], Second)]).toEqual([
    true,
    false,
  ])
  registerFileLoader('b', ['vkt', 'q2d'], Second)
  // The refused registration left nothing behind, so `q2d` belongs to `b` alone.
  expect([getFileLoader('a'), getFileLoaderForExtension('vkt'), getFileLoaderForExtension('Q2D')]).toEqual([
    First,
    First,
    Second,
  ])
  expect([unregisterFileLoader('a'), unregisterFileLoader('a')]).toEqual([true, false])
  expect([getFileLoader('a'), getFileLoaderForExtension('vkt'), getFileLoaderForExtension()]).toEqual([
    null,
    Second,
    null,
  ])
})
