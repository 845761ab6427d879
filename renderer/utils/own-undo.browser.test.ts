/*
 * Edits one field, then presses undo and redo with the focus in different places, comparing both
 * values each time.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { keepUndoInField } from './own-undo'

test('undo and redo change the field with the focus alone', async () => {
  keepUndoInField()
  document.body.innerHTML = '<input id="limit" value="1"><input id="other" value="2"><button>更多</button>'
  const [limit, other] = document.querySelectorAll('input')
  const press = (keys: string) => userEvent.keyboard(keys)
  const texts = () => [limit.value, other.value].join()
  limit.focus()
  await press('{End}0')
  // The last edit was in limit, so this undo aims at a field without the focus and is stopped.
  for (const place of [other, document.querySelector('button')!]) {
    place.focus()
    await press('{Control>}z{/Control}')
    expect({ texts: texts(), focused: document.activeElement === place }).toEqual({ texts: '10,2', focused: true })
  }
  limit.focus()
  await press('{Control>}z{/Control}')
  expect(texts()).toBe('1,2')
  // Redo would bring back 10 in limit, but the focus is in other.
  other.focus()
  await press('{Control>}y{/Control}')
  expect(texts()).toBe('1,2')
})
