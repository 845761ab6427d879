/*
 * Checks that draft texts outlive a single call of useAgentDrafts and give way to an empty map
 * once the login ends.
 */
import { expect, test } from 'vitest'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { useAgentDrafts } from './agent-drafts'

test('an unsent text is there when the page is opened again, but not for the next user', () => {
  useAgentDrafts().set(7, '平掉白银空头')
  expect(useAgentDrafts().get(7)).toBe('平掉白银空头')
  endLogin()
  expect(useAgentDrafts().size).toBe(0)
})
