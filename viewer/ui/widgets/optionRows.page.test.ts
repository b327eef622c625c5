/*
 * Drives a slider, a checkbox and a drop-down as a user would, each in a fresh table, and checks
 * what they tell and show. Values set by code must stay silent, while those that come through an
 * input's event or a click are told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OptionCheckbox } from './OptionCheckbox'
import { OptionDropDown } from './OptionDropDown'
import type { OptionRow } from './OptionRow'
import { OptionSlider } from './OptionSlider'

let tbody: HTMLTableSectionElement

beforeEach(() => {
  tbody = document.createElement('tbody')
  const table = document.createElement('table')
  table.append(tbody)
  document.body.append(table)
})
afterEach(() => document.body.replaceChildren())

/** The values that the row tells. */
function heard(row: OptionRow) {
  const told = vi.fn()
  row.addEventListener('change', ({ detail }) => told(detail.value))
  // Taking the calls out empties the list, so each question gets only what was told since the
  // last.
  return () => told.mock.calls.splice(0).flat()
}

function type(input: HTMLInputElement, value: string): void {
  input.value = value
  input.dispatchEvent(new Event('change', { bubbles: true }))
}

test('a slider tells numbers of its range, and only those of the user', () => {
  const slider = new OptionSlider('FOV-degrees', 6.88, 100, tbody)
  const { sliderElement, stepperElement } = slider
  const told = heard(slider)
  slider.setValue(45)
  // The range input counts whole steps from its minimum: 6.88 + 38 = 44.88 is the nearest to 45.
  expect([told(), slider.value, sliderElement.value, stepperElement.value]).toEqual([[], 45, '44.88', '45'])
  type(stepperElement, '150')
  // 150 is cut to the last step, 6.88 + 93 = 99.88, but the typed text stays.
  expect([told(), stepperElement.value]).toEqual([[99.88], '150'])
  type(stepperElement, '')
  // Empty text is no number: nothing is told, and the last value returns.
  expect([told(), stepperElement.value, sliderElement.value]).toEqual([[], '99.88', '99.88'])
  type(sliderElement, '7')
  expect([told(), stepperElement.value]).toEqual([[6.88], '6.88'])
})

test('a click anywhere in its row changes a checkbox once', () => {
  const checkbox = new OptionCheckbox('Cubrix', tbody, true)
  const told = heard(checkbox)
  checkbox.caption.click()
  checkbox.checkElement.click()
  checkbox.sliderRow.click()
  // One entry for each click: a click counted twice would add a second.
  expect(told()).toEqual([false, true, false])
  checkbox.setValue(true)
  checkbox.setDisabled(true)
  checkbox.caption.click()
  expect([told(), checkbox.checked]).toEqual([[], true])
})

test('a drop-down finds an entry by place and by key', () => {
  const choice = new OptionDropDown('Environment', tbody, ['Snow', 'Plaza'], 1, { insertAtIndex: 5 })
  const told = heard(choice)
  choice.setSelectedValue('Snow')
  expect([choice.selectedIndex, choice.dropdownElement.value]).toEqual([0, '0'])
  choice.setSelectedValue('Nowhere')
  // An unknown key leaves nothing selected.
  expect([choice.selectedIndex, choice.dropdownElement.value, told()]).toEqual([-1, '', []])
  choice.dropdownElement.value = '1'
  choice.dropdownElement.dispatchEvent(new Event('change'))
  expect(told()).toEqual([1])
})
