/*
 * Keeps a reactive summary of the user's profile and balance up to date by polling the account
 * service. A change of user or edition disposes the old poller and empties the summary, and the
 * new poller reads the profile before the wallet, since the balance may be shown only when the
 * profile's id matches the user. Answers that come too late are dropped by isCurrent, and an
 * ordinary failure keeps the last known values and sets a flag.
 */
import { onScopeDispose, shallowReactive, watch } from 'vue'
import { useCapabilities } from '@/renderer/research/foundation/capabilities'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { steadyNow } from '@/renderer/utils/steady-now'
import {
  AccountRequestError,
  fetchAccountProfile,
  fetchAccountWallet,
  type AccountProfile,
  type WalletBalance,
} from './account-site'

const READ_MS = 30_000
const PROFILE_AGE_MS = 300_000

interface AccountSummary {
  profile: AccountProfile | null
  wallet: WalletBalance | null
  profileFailed: boolean
  walletFailed: boolean
}

const empty = (): AccountSummary => ({ profile: null, wallet: null, profileFailed: false, walletFailed: false })

/** Name, avatar and balance of the signed-in user, from the account site. */
export function useAccountSummary(userId: () => string | undefined) {
  const capabilities = useCapabilities()
  const summary = shallowReactive(empty())
  let poller: VisibilityPoller | undefined

  watch(
    [userId, () => capabilities.edition],
    ([id, edition]) => {
      poller?.dispose()
      Object.assign(summary, empty())
      const token = readToken()
      // Without a user or token nothing is polled: the summary stays empty and readNow does
      // nothing.
      poller = id && token ? follow(summary, { id, edition, token, isSame: () => userId() === id }) : undefined
    },
    { immediate: true },
  )
  onScopeDispose(() => poller?.dispose())

  return { summary, readNow: () => poller?.invalidate() }
}

interface Account {
  id: string
  edition: string
  token: string
  isSame(): boolean
}

function follow(summary: AccountSummary, { id, edition, token, isSame }: Account): VisibilityPoller {
  let profileReadAt = -Infinity
  let hasWoken = false
  let isDisposed = false

  // The watch above does not follow the token, so a new login of the same user is caught here.
  const isCurrent = (signal: AbortSignal) =>
    !isDisposed && !signal.aborted && !document.hidden && isSame() && readToken() === token

  /** The balance is only shown once the profile has identified its owner. */
  function forget(): void {
    Object.assign(summary, { profile: null, wallet: null, walletFailed: true })
  }

  /** True when the balance may be read. */
  async function readProfile(signal: AbortSignal): Promise<boolean> {
    try {
      const { value } = await fetchAccountProfile(signal, edition, token)
      if (!isCurrent(signal)) return false
      profileReadAt = steadyNow()
      if (value.id !== id) {
        forget()
        summary.profileFailed = true
        return false
      }
      Object.assign(summary, { profile: value, profileFailed: false })
    } catch (error) {
      if (!isCurrent(signal) || isAbortError(error)) return false
      // A failed attempt also restarts the age, so waking soon afterwards does not repeat it for a
      // known profile; a missing one is tried again at the next read.
      profileReadAt = steadyNow()
      summary.profileFailed = true
      if (error instanceof AccountRequestError && error.kind === 'unauthorized') forget()
    }
    // After an ordinary failure, a profile read earlier still identifies the owner, so the balance
    // may be read.
    return summary.profile !== null
  }

  async function readWallet(signal: AbortSignal): Promise<void> {
    try {
      const { value } = await fetchAccountWallet(signal, edition, token)
      if (!isCurrent(signal)) return
      Object.assign(summary, { wallet: value, walletFailed: false })
      const detail = { computingPower: value.computingPower }
      window.dispatchEvent(new CustomEvent('yune-next-wallet', { detail }))
    } catch (error) {
      // Keep the last known balance.
      if (isCurrent(signal) && !isAbortError(error)) summary.walletFailed = true
    }
  }

  const poller = createVisibilityPoller({
    delay: () => READ_MS,
    onWake: () => (hasWoken = true),
    async read(signal) {
      if (!isCurrent(signal)) return
      // Age alone does not reread the profile; a wake must have come too. Woken 299 s after the
      // last attempt it is kept, at 300 s it is read again.
      const isOld = hasWoken && steadyNow() - profileReadAt >= PROFILE_AGE_MS
      // Cleared before the requests, so that a wake during them counts for the next read.
      hasWoken = false
      if ((!summary.profile || isOld) && !(await readProfile(signal))) return
      await readWallet(signal)
    },
  })
  return {
    ...poller,
    // The flag is set first, so that an answer still under way cannot write into the summary,
    // which the next account's poller shares.
    dispose() {
      isDisposed = true
      poller.dispose()
    },
  }
}
