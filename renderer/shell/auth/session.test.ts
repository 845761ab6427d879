/*
 * Runs the login's life cycle against a stubbed page: restoring a saved login, signing out, and
 * reading the account record. Storage and the bridge come from `stubPage`, while the account
 * service and the toast are mocks. The tests compare what is left in storage, which bridge calls
 * were made and in what order, and what the user is told.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { authApi } from './auth-api'
import { stubPage } from '../testing/page'
import { relogin } from './relogin'
import {
  fetchUserInfo,
  findMissingUser,
  getStoredUserInfo,
  getUserDisplayName,
  getUserId,
  restoreAuthTokenToLocalStorage,
} from './session'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('./auth-api', () => ({ authApi: { getUserInfo: vi.fn() } }))

const stored = (page: ReturnType<typeof stubPage>) => Object.fromEntries(page.storage)

// The toast and service mocks are shared by the whole file, so calls left from one test would
// spoil the call counts and the check for no toast in later ones.
beforeEach(() => void vi.clearAllMocks())

const ofLast = { token: 'saved', userid: '7', userinfo: '{"id":7}' }
const ofEarlier = { token: 'old', userid: '3', userinfo: '{"id":3}' }

// When the tokens match, storage stays untouched, record included. When they differ, all the login
// keys go first, so user 3's id and record cannot remain beside the new token, even if the saved
// login has no user id. A numeric id is stored as text.
test.each([
  ['a login that was not saved', ofEarlier, null, ofEarlier, true],
  ['the saved login', ofLast, { token: 'saved', userId: '7' }, ofLast, true],
  ['an empty storage', {}, { token: 'saved', userId: 7 }, { token: 'saved', userid: '7' }, true],
  ['the login before the saved one', ofEarlier, { token: 'saved', userId: '7' }, { token: 'saved', userid: '7' }, true],
  ['an earlier user, and a saved login without one', ofEarlier, { token: 'saved' }, { token: 'saved' }, true],
  ['a saved login without a token', {}, { token: '' }, {}, false],
  ['nothing', {}, null, {}, false],
])('a page with %s', async (_case, before, saved, after, signedIn) => {
  const page = stubPage(before as Record<string, string>)
  page.bridge.getAuthToken.mockResolvedValue(saved)
  expect(await restoreAuthTokenToLocalStorage()).toBe(signedIn)
  expect(stored(page)).toEqual(after)
})

test('signing out manually clears the login and keeps every preference', async () => {
  const page = stubPage({ token: 't', userid: '7', userinfo: '{}', 'app-theme': 'light', accountSoundEnabled: 'true' })
  await relogin()
  expect(stored(page)).toEqual({ 'app-theme': 'light', accountSoundEnabled: 'true' })
  // `relogin` awaits the removal of the saved login before it calls the logout, which fixes this
  // order.
  expect(page.events).toEqual(['forget saved login', 'logout'])
})

test('a sign-out does not wait for a slow disk that still deletes the unsaved texts', async () => {
  const page = stubPage({ token: 't', userid: '7' })
  vi.stubGlobal('window', new EventTarget())
  // The request is a plain object that never fires an event, like a deletion that does not finish.
  // `relogin` must still reach the logout, since it does not await the deletion.
  vi.stubGlobal('indexedDB', { deleteDatabase: () => ({}) })
  await relogin()
  expect(page.events).toEqual(['forget saved login', 'logout'])
})

test('the account record is stored whole, and every failure is reported', async () => {
  const page = stubPage()
  const getUserInfo = vi.mocked(authApi.getUserInfo)
  // The code is a string here and passes because it is converted to a number. Without a username,
  // the display name falls back to the phone.
  getUserInfo.mockResolvedValueOnce({ code: '200', data: { id: 7, phone: '138', extra: 1 } })
  await fetchUserInfo()
  expect({ userId: getUserId(), userDisplayName: getUserDisplayName(), extra: getStoredUserInfo().extra }).toEqual({
    userId: '7',
    userDisplayName: '138',
    extra: 1,
  })

  getUserInfo.mockResolvedValueOnce({ code: 500, message: '账户已停用' })
  // Success without data is a failure too; it has no message, so the default text is shown.
  getUserInfo.mockResolvedValueOnce({ code: 200 })
  getUserInfo.mockRejectedValueOnce(new Error('Network Error'))
  for (let read = 0; read < 3; read++) await fetchUserInfo()
  expect(vi.mocked(toast.error).mock.calls.flat()).toEqual(['账户已停用', '获取用户信息失败！', 'Network Error'])
  // A failed read throws before anything is stored, so the earlier id survives.
  expect(getUserId()).toBe('7')

  page.storage.set('userinfo', '{broken')
  page.storage.delete('userid')
  expect({ userId: getUserId(), userDisplayName: getUserDisplayName() }).toEqual({ userId: '0', userDisplayName: '--' })
})

test('a missing user id is read again, without a word, and joins the saved login', async () => {
  const { storage, bridge } = stubPage({ token: 't' })
  bridge.getAuthToken.mockResolvedValue({ token: 't' })
  const getUserInfo = vi.mocked(authApi.getUserInfo)
  getUserInfo.mockRejectedValueOnce(new Error('HTTP 500'))
  await findMissingUser()
  expect(getUserId()).toBe('0')
  getUserInfo.mockResolvedValueOnce({ code: 200, data: { id: 7 } })
  await findMissingUser()
  // With both id and record stored, this call returns before reading, which leaves two reads and
  // one update of the saved login.
  await findMissingUser()
  expect({ userId: getUserId(), reads: getUserInfo.mock.calls.length }).toEqual({ userId: '7', reads: 2 })
  expect(bridge.setAuthToken).toHaveBeenCalledExactlyOnceWith({ token: 't', userId: '7' })
  expect(toast.error).not.toHaveBeenCalled()

  storage.delete('userid')
  // The token changes while the read is under way, as when another user signs in. The reply
  // belongs to the old token and is discarded, so the id stays "0".
  getUserInfo.mockImplementationOnce(async () => {
    storage.set('token', 'next')
    return { code: 200, data: { id: 7 } }
  })
  await findMissingUser()
  expect(getUserId()).toBe('0')
})

// The id alone does not stop the first call from reading; the record it stores stops the second.
test('a missing account record is read again, also when the user id is known', async () => {
  stubPage({ token: 't', userid: '7' })
  vi.mocked(authApi.getUserInfo).mockResolvedValueOnce({ code: 200, data: { id: 7, username: '林舟' } })
  await findMissingUser()
  await findMissingUser()
  expect(getUserDisplayName()).toBe('林舟')
  expect(authApi.getUserInfo).toHaveBeenCalledTimes(1)
})

test('a malformed account record stores no bogus id and shows only text', async () => {
  stubPage()
  // The object given as username is removed when the record is read back, and the numeric phone
  // becomes text. With no id in the data, none is written, so the user id stays "0".
  vi.mocked(authApi.getUserInfo).mockResolvedValueOnce({ code: 200, data: { username: {}, phone: 138 } as never })
  await fetchUserInfo()
  expect({ userId: getUserId(), userDisplayName: getUserDisplayName() }).toEqual({
    userId: '0',
    userDisplayName: '138',
  })
})
