/*
 * Runs the whole life of one chat app's link: starting a QR login, polling it, entering a code,
 * pairing and unlinking. Each action calls `startChannelAttempt`, which cancels the waiting poll
 * and makes older attempts stale; code that resumes after an `await` asks its attempt before it
 * touches the state. `pollChannelLogin` loops through `pollLater` for as long as `pollOnce`
 * returns a wait, and `finishChannelConnection` closes a successful link. The page passes in
 * loaded entries through `adopt` and reads the result from `state`.
 */
import { computed, onScopeDispose, shallowReactive } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { DialogService, FeedbackController, ImProvider } from '@/renderer/research/foundation/kit'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import {
  channelsApi,
  isLinked,
  isLinking,
  isPendingLogin,
  type ChannelConnection,
  type ChannelLogin,
} from './channels-api'

const PAIRING_POLL_MS = 2000
const RETRY_MS = 3000

const LABELS: Record<ImProvider, TextTriple> = {
  feishu: ['飞书', '飛書', 'Lark'],
  dingtalk: ['钉钉', '釘釘', 'DingTalk'],
  weixin: ['微信', '微信', 'WeChat'],
}

interface ChannelLinkOptions {
  provider: ImProvider
  feedback: FeedbackController
  confirm: DialogService['confirm']
  onLinked(): void
}

/** False once a newer action on the provider has started or the page is gone. */
type Attempt = () => boolean

export type ChannelLink = ReturnType<typeof useChannelLink>

/** Links and unlinks one chat app. Requests cannot be aborted, so every step checks that its attempt is current. */
export function useChannelLink({ provider, feedback, confirm, onLinked }: ChannelLinkOptions) {
  const { t } = useI18n()
  const label = computed(() => t(...LABELS[provider]))
  // The reactivity is shallow: Vue notices a new `entry` object but no change inside one, so
  // entries are replaced and not modified.
  const state = shallowReactive({
    entry: { provider, status: 'disconnected' } as ChannelConnection,
    busy: null as 'connect' | 'disconnect' | 'verify' | null,
    qrImage: '',
    verifyError: '',
  })
  // The last login applied. Code verification needs its id, and a change of id discards the old QR
  // image.
  let login: ChannelLogin | undefined
  let attempts = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let isPollFailing = false
  // Covers the time the dialog is open, when `busy` is still null and a second click would open
  // another.
  let isConfirming = false
  let isDisposed = false

  // Each attempt remembers its own number. Once a second one starts, `attempts` is 2 and the check
  // of the first, which holds 1, turns false for good.
  function startChannelAttempt(): Attempt {
    clearTimeout(timer)
    isPollFailing = false
    const own = ++attempts
    return () => own === attempts && !isDisposed
  }
  onScopeDispose(() => {
    // Clearing the timer is not enough: a request under way could still schedule another poll when
    // it returns.
    isDisposed = true
    clearTimeout(timer)
  })

  function mergeChannelEntry(patch: Partial<ChannelConnection>): void {
    state.entry = { ...state.entry, ...patch }
  }
  const notifyChannel = (message: string, tone = 'error') =>
    feedback.notify({ tone, message, eventKey: `channel:${provider}:${Date.now()}` })

  function forgetLogin(): void {
    login = undefined
    state.qrImage = ''
  }

  async function applyChannelLogin(next: ChannelLogin, isCurrent: Attempt): Promise<void> {
    if (!isCurrent()) return
    // The code of an earlier login must never be offered for this one.
    if (next.id !== login?.id) state.qrImage = ''
    login = next
    mergeChannelEntry({ status: next.status, login_id: next.id, error: next.error })
    if (next.status !== 'need_verifycode') state.verifyError = ''
    // Without a new QR address the image of the same login stays.
    if (!next.qr_url) return
    const { toDataURL } = await import('qrcode')
    const image = await toDataURL(next.qr_url, { width: 224, margin: 3, errorCorrectionLevel: 'M' })
    // Loading the library and drawing the code take time, in which a newer attempt may have begun.
    if (isCurrent()) state.qrImage = image
  }

  /** True when the link is complete. */
  async function refreshEntry(isCurrent: Attempt): Promise<boolean> {
    const entry = (await channelsApi.list()).channels.find((channel) => channel.provider === provider)
    // A provider missing from the list leaves the entry as it is and does not count as linked.
    if (!isCurrent() || !entry) return false
    // The service may leave out what no longer applies.
    mergeChannelEntry({ requires_pairing: false, error: null, ...entry })
    return !entry.requires_pairing && isLinked(entry)
  }

  /** Returns the wait before the next step, or nothing when the polling ends. */
  async function pollOnce(loginId: string, isCurrent: Attempt): Promise<number | void> {
    // While pairing is outstanding the list is asked and not the login, since the list entry tells
    // when pairing is done. `finishChannelConnection` returns nothing, which ends the polling.
    if (state.entry.requires_pairing)
      return (await refreshEntry(isCurrent)) ? finishChannelConnection() : PAIRING_POLL_MS

    const next = await channelsApi.loginStatus(loginId)
    await applyChannelLogin(next, isCurrent)
    if (!isCurrent()) return
    // An interval of 5 gives 5000 ms. Zero, missing or non-numeric values fall back to 2 seconds,
    // and the minimum of one second keeps 0.5 from polling too fast.
    if (isPendingLogin(next.status)) return Math.max(1000, (Number(next.interval) || 2) * 1000)
    if (next.status === 'connected') {
      // A connected login is not yet a usable link, so the entry is read again; it may still ask
      // for pairing.
      if (await refreshEntry(isCurrent)) return finishChannelConnection()
      if (state.entry.requires_pairing) return PAIRING_POLL_MS
    } else if (next.status === 'error') {
      notifyChannel(
        next.error ||
          t(
            '连接失败，请刷新二维码重试。',
            '連線失敗，請重新整理 QR 碼再試。',
            'Connection failed. Refresh the QR code and retry.',
          ),
      )
    }
  }

  async function pollChannelLogin(loginId: string, isCurrent: Attempt): Promise<void> {
    // Callers start this without a check of their own, even after they were superseded.
    if (!isCurrent()) return
    try {
      const wait = await pollOnce(loginId, isCurrent)
      // Also stops here after success, because finishing has started a new attempt.
      if (!isCurrent()) return
      isPollFailing = false
      if (wait) pollLater(loginId, isCurrent, wait)
    } catch (error) {
      if (!isCurrent()) return
      mergeChannelEntry({ status: 'error' })
      // Error notices stay until closed, so a run of failures gets only one.
      if (!isPollFailing) notifyChannel(resolveErrorMessage(error))
      isPollFailing = true
      // Failed polls are repeated without a limit until one succeeds or the attempt is replaced.
      pollLater(loginId, isCurrent, RETRY_MS)
    }
  }

  function pollLater(loginId: string, isCurrent: Attempt, wait: number): void {
    timer = setTimeout(() => void pollChannelLogin(loginId, isCurrent), wait)
  }

  // The new attempt makes the finished poll stale. Notices are cleared before the success is
  // announced, or it would be removed with them.
  function finishChannelConnection(): void {
    state.busy = null
    startChannelAttempt()
    forgetLogin()
    onLinked()
    // Failures on the way no longer apply.
    feedback.clear()
    const name = label.value
    notifyChannel(t(`${name}已连接。`, `${name}已連線。`, `${name} connected.`), 'success')
  }

  /** Takes the entry of a freshly loaded list and resumes its login, if one is in progress. */
  function adopt(entry: ChannelConnection): void {
    state.entry = entry
    // The first poll runs at once, so a restored login does not wait for its interval.
    if (entry.login_id && isLinking(entry)) void pollChannelLogin(entry.login_id, startChannelAttempt())
  }

  async function connectChannel(): Promise<void> {
    if (state.busy || state.entry.enabled === false) return
    // Resumes the login in progress instead of requesting a second one.
    if (state.entry.login_id && isLinking(state.entry)) return adopt(state.entry)
    const isCurrent = startChannelAttempt()
    state.busy = 'connect'
    try {
      const started = await channelsApi.login(provider)
      await applyChannelLogin(started, isCurrent)
      // A connected login is polled too, as that step refreshes the entry and finishes the link.
      // The poll is not awaited, so `busy` ends here while the user scans.
      if (isPendingLogin(started.status) || started.status === 'connected') void pollChannelLogin(started.id, isCurrent)
    } catch (error) {
      if (!isCurrent()) return
      mergeChannelEntry({ status: 'error' })
      notifyChannel(resolveErrorMessage(error))
    } finally {
      // A stale attempt must not clear the `busy` of the action that replaced it.
      if (isCurrent()) state.busy = null
    }
  }

  async function confirmUnlink(): Promise<boolean> {
    const name = label.value
    isConfirming = true
    const isConfirmed = await confirm({
      danger: true,
      title: t(`解绑${name}？`, `解除綁定${name}？`, `Unlink ${name}?`),
      description: t(
        'Yune 会话和文件会保留，已经开始的任务会继续运行。',
        'Yune 對話和檔案會保留，已開始的任務會繼續執行。',
        'Yune sessions and files stay, and running tasks continue.',
      ),
    })
    isConfirming = false
    // An answer given after the page is gone counts as a refusal.
    return isConfirmed && !isDisposed
  }

  async function disconnectChannel(): Promise<void> {
    if (state.busy || isConfirming || !(await confirmUnlink())) return
    // Started after the confirmation, so that cancelling the dialog leaves a running poll alone.
    const isCurrent = startChannelAttempt()
    // Taken before the request, so it belongs to the sign-in under which the unlink was sent.
    const signIn = loginSignal()
    state.busy = 'disconnect'
    try {
      await channelsApi.disconnect(provider)
      if (!isCurrent()) return
      // Replaces the entry instead of merging, which drops the login id and credentials flag;
      // `enabled` describes the service and is kept.
      state.entry = { provider, status: 'disconnected', enabled: state.entry.enabled }
      forgetLogin()
      notifyChannel(t('已解绑', '已解除綁定', 'Unlinked'), 'success')
    } catch (error) {
      const reason = resolveErrorMessage(error)
      // The page's own notices are out of sight by now, so the failure is told elsewhere, unless
      // that sign-in has ended.
      if (isDisposed && !signIn.aborted) {
        tellUnseen(commandOn(t('解绑', '解除綁定', 'Unlink'), label.value), error, reason)
      }
      if (!isCurrent()) return
      notifyChannel(reason)
      // Only a login in progress resumes: a finished one would follow the failed unlink with a success notice.
      const { login_id } = state.entry
      // Starting the unlink cancelled the waiting poll, so an unfinished login has to be scheduled
      // again.
      if (login_id && isLinking(state.entry)) pollLater(login_id, isCurrent, PAIRING_POLL_MS)
    } finally {
      if (isCurrent()) state.busy = null
    }
  }

  async function verifyChannelCode(typed: string): Promise<void> {
    const code = typed.trim()
    // After `adopt`, `login` stays unset until the first poll has answered.
    if (!login || !code || state.busy) return
    // Stops the waiting poll, whose answer could otherwise overwrite the outcome of the
    // verification.
    const isCurrent = startChannelAttempt()
    let { id } = login
    Object.assign(state, { busy: 'verify', verifyError: '' })
    try {
      const verified = await channelsApi.verify(id, code)
      await applyChannelLogin(verified, isCurrent)
      // The service may answer with another login id, and polling then follows that one.
      id = verified.id ?? id
    } catch (error) {
      if (isCurrent()) state.verifyError = resolveErrorMessage(error)
    }
    if (isCurrent()) state.busy = null
    // Runs after a rejected code as well: the login is still open and its polling was stopped
    // above.
    void pollChannelLogin(id, isCurrent)
  }

  return { provider, label, feedback, state, adopt, connectChannel, disconnectChannel, verifyChannelCode }
}
