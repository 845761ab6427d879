import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeShell } from '../desktop/testing/fake-shell'
import { createUserRecords } from './user-records'

const login = { token: 'abc', userId: '7' }
let shell: FakeShell
const file = (name: string) => join(shell.app.path('userData'), name)

beforeEach(() => {
  shell = new FakeShell()
  mkdirSync(shell.app.path('userData'), { recursive: true })
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})

test('the saved login is stored encrypted and survives a restart', () => {
  createUserRecords(shell).savedLogin.write(login)
  expect(readFileSync(file('auth-token.json'), 'utf8')).not.toContain('abc')
  const { savedLogin } = createUserRecords(shell)
  expect(savedLogin.read()).toEqual(login)
  savedLogin.clear()
  expect(savedLogin.read()).toBeNull()
  expect(existsSync(file('auth-token.json'))).toBe(false)
})

test('without protected storage the login is neither written nor read', () => {
  const { savedLogin } = createUserRecords(shell)
  savedLogin.write(login)
  shell.protectedStorage.available = () => false
  expect(savedLogin.read()).toBeNull()
  createUserRecords(shell).savedCredentials.write({ countryCode: '+86', phoneNumber: '1', password: 'x' })
  expect(existsSync(file('saved-credentials.json'))).toBe(false)
})

test.each([
  ['saved-credentials.json', '{"credentials": "AAAA"}', 'savedCredentials', null],
  ['auth-token.json', '{"token": ""}', 'savedLogin', null],
  ['close-pref.json', '{"action": "hide"}', 'closePreference', null],
  ['close-pref.json', '{', 'closePreference', null],
  ['risk-disclosure.json', '{', 'riskDisclosure', {}],
  ['risk-disclosure.json', '', 'riskDisclosure', {}],
] as const)('%s holding %s reads as nothing', (name, content, record, empty) => {
  writeFileSync(file(name), content)
  expect(createUserRecords(shell)[record].read()).toEqual(empty)
})

test('an unknown close preference keeps the old one', () => {
  const { closePreference } = createUserRecords(shell)
  closePreference.write('quit')
  closePreference.write('cancel' as 'quit')
  expect(closePreference.read()).toBe('quit')
})
