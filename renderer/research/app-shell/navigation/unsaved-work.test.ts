/*
 * Checks whom `mayLeaveResearchPage` asks, in which order, and when it stops asking. Each row
 * lists the answers of the guards, the expected result and the guards that were reached.
 */
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { expect, test } from 'vitest'
import { mayLeaveResearchPage, noUnsavedWork } from './unsaved-work'

stubPage({ token: 't' })

interface Work {
  isCreating?: boolean
  /** The user's choice in the confirmation dialog. */
  workbench?: boolean
  library?: boolean
}

test.each<[string, Work, boolean, string[]]>([
  ['everything may go', {}, true, []],
  ['the user keeps a file', { workbench: false, library: true }, false, ['workbench']],
  ['the user gives up both', { workbench: true, library: true }, true, ['workbench', 'library']],
  ['a factor is being made', { isCreating: true, workbench: true }, false, []],
])('%s', async (_, { isCreating = false, ...answers }, expected, order) => {
  const asked: string[] = []
  const work = { ...noUnsavedWork(), isCreating }
  for (const [place, answer] of Object.entries(answers)) {
    // `push` returns the new length, which is above zero, so the guard records its name and then
    // gives its answer.
    work[place as 'workbench'] = async () => asked.push(place) > 0 && answer
  }
  expect(await mayLeaveResearchPage(work, true)).toBe(expected)
  expect(asked).toEqual(order)
  // A signed-out user may leave even during a creation.
  expect(await mayLeaveResearchPage(work, false)).toBe(true)
})
