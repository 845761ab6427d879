/*
 * Maps the get, set and clear channels of the stored user records directly to each record's read,
 * write and clear. The handlers hold no state and ignore the calling window.
 */
import type { UserRecords } from '../files/user-records'
import type { BridgeHandlers } from './handlers'

export function userRecordHandlers(records: UserRecords) {
  const { savedLogin, savedCredentials, closePreference, riskDisclosure } = records
  // The cast of action below only satisfies the type; it doesn't restrict what the page sends.
  return {
    'auth-token:get': () => savedLogin.read(),
    'auth-token:set': (_caller, record) => savedLogin.write(record),
    'auth-token:clear': () => savedLogin.clear(),
    'credentials:get': () => savedCredentials.read(),
    'credentials:set': (_caller, record) => savedCredentials.write(record),
    'credentials:clear': () => savedCredentials.clear(),
    'close-pref:get': () => closePreference.read(),
    'close-pref:set': (_caller, action) => closePreference.write(action as 'quit'),
    'close-pref:clear': () => closePreference.clear(),
    'risk-disclosure:get': () => riskDisclosure.read(),
    'risk-disclosure:set': (_caller, value) => riskDisclosure.write(value),
  } satisfies BridgeHandlers
}
