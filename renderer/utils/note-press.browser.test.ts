/*
 * Checks which events count as a new act of the user after a press was noted, and which don't.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { countPresses, notePress } from './note-press'

test('knows whether the user has done something else since a press', async () => {
  countPresses()
  document.body.innerHTML = '<button>打开</button><input aria-label="内容" />'
  const [button, field] = document.querySelectorAll<HTMLElement>('button, input')
  let hasActed = notePress()
  button.addEventListener('click', () => (hasActed = notePress()))

  // Each click notes anew, and neither a double click's second press nor a modifier key counts.
  await userEvent.dblClick(button)
  await userEvent.keyboard('{Shift}')
  // Events made by script are not trusted, so they don't count.
  button.click()
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }))
  expect(hasActed()).toBe(false)

  await userEvent.click(field)
  expect(hasActed()).toBe(true)

  hasActed = notePress()
  await userEvent.keyboard('a')
  expect(hasActed()).toBe(true)
})
