/*
 * Simulates linking a user to three chat apps. Each channel holds a queue of states whose first
 * entry is the present one; startLogin fills the queue, and pollLogin, verify and list move it on.
 * The last state stays until a new login, link or unlink replaces the queue. Tests can plan the
 * states of the next login through control.
 */
import { randomUUID } from 'node:crypto'
import { missing, Refusal } from '../refusal'

export const IM_PROVIDERS = ['feishu', 'dingtalk', 'weixin']
export const VERIFY_CODE = '246810'

/** A login moves one step on with every status request; "need_verifycode" waits for the code. */
const STEPS: Record<string, string[]> = {
  feishu: ['connecting', 'connecting', 'connecting', 'scanned', 'connected'],
  dingtalk: ['connecting', 'connecting', 'connecting', 'scanned', 'pairing'],
  weixin: ['connecting', 'connecting', 'connecting', 'scanned', 'need_verifycode', 'connected'],
}
/** So many list requests show the pairing command before the user is taken to have sent it. */
const PAIRING_READS = 3
/**
 * Any other state is reported as "unbound".
 */
const PUSH_STATES: Record<string, string> = { connected: 'ready', pairing: 'needs_pairing' }

interface Channel {
  provider: string
  enabled: boolean
  loginId?: string
  /** The present state, then those to come. */
  steps: string[]
  pairingReads: number
}

/**
 * A field left out keeps its present setting.
 */
export interface ChannelControl {
  /** States of each provider's next login, the last of which stays: login statuses, "expired" or "pairing". */
  logins?: Record<string, string[]>
  disabled?: string[]
}

/** The links between one user and the chat apps. Nobody scans anything: logins advance by themselves. */
export class Channels {
  private readonly channels = IM_PROVIDERS.map((provider): Channel => {
    return { provider, enabled: true, steps: ['disconnected'], pairingReads: 0 }
  })
  private plannedLogins: Record<string, string[] | undefined> = {}

  control({ logins, disabled }: ChannelControl): void {
    this.plannedLogins = logins ?? this.plannedLogins
    // The list replaces the earlier one: a provider not in it is enabled again, and an empty list
    // enables all.
    if (disabled) for (const channel of this.channels) channel.enabled = !disabled.includes(channel.provider)
  }

  link(provider: string): void {
    this.find(provider).steps = ['connected']
  }

  unlink(provider: string): void {
    // Clearing the login id makes later polls of that login fail as not found.
    Object.assign(this.find(provider), { steps: ['disconnected'], loginId: undefined })
  }

  isLinked = (provider: string): boolean => this.find(provider).steps[0] === 'connected'

  list() {
    return this.channels.map((channel) => {
      // The counter rises only while pairing: three lists show the command, and the fourth finds 3
      // and reports the channel as connected.
      if (channel.steps[0] === 'pairing' && channel.pairingReads++ >= PAIRING_READS) channel.steps = ['connected']
      const { provider, enabled, loginId: login_id } = channel
      const { status, error } = loginRecord(channel)
      const requires_pairing = channel.steps[0] === 'pairing'
      // Only startLogin leads to "pairing", and it sets the login id, so the id exists here. An id
      // that begins with 3fa85f gives "/pair 3FA85F".
      const pairing_command = requires_pairing ? `/pair ${login_id!.slice(0, 6).toUpperCase()}` : undefined
      // True during pairing as well, since loginRecord reports that state as "connected"; isLinked
      // is still false then.
      const has_credentials = status === 'connected'
      return { provider, enabled, status, error, login_id, has_credentials, requires_pairing, pairing_command }
    })
  }

  targets() {
    return this.channels.map(({ provider, steps: [state] }) => ({
      provider,
      bound: state === 'connected' || state === 'pairing',
      requires_pairing: state === 'pairing',
      push_state: PUSH_STATES[state] ?? 'unbound',
      reason: null,
    }))
  }

  startLogin(provider: string) {
    const channel = this.find(provider)
    if (!channel.enabled) throw new Refusal(503, 'channel_unavailable')
    // Copied because pollLogin shifts the array in place, which would otherwise shorten STEPS for
    // later logins.
    const steps = [...(this.plannedLogins[provider] ?? STEPS[provider])]
    // A plan serves one login; the next follows STEPS again.
    this.plannedLogins[provider] = undefined
    return loginRecord(Object.assign(channel, { loginId: randomUUID(), steps, pairingReads: 0 }))
  }

  pollLogin(loginId: string) {
    const channel = this.byLogin(loginId)
    if (channel.steps.length > 1 && channel.steps[0] !== 'need_verifycode') channel.steps.shift()
    return loginRecord(channel)
  }

  verify(loginId: string, code: string) {
    const channel = this.byLogin(loginId)
    // Outside the waiting state the code is not checked, so sending it again after success just
    // returns the present state.
    if (channel.steps[0] !== 'need_verifycode') return loginRecord(channel)
    if (code !== VERIFY_CODE) throw new Refusal(422, 'invalid_verify_code', '配对码不正确，请重新输入。')
    // A planned login may end with "need_verifycode"; the right code then still connects it.
    channel.steps = channel.steps.length > 1 ? channel.steps.slice(1) : ['connected']
    return loginRecord(channel)
  }

  private find(provider: string): Channel {
    const channel = this.channels.find((candidate) => candidate.provider === provider)
    if (!channel) throw missing('not_found')
    return channel
  }

  private byLogin(loginId: string): Channel {
    // An unknown login id ends in the same refusal as an unknown provider. A new login replaces
    // the id, so the previous one is unknown from then on.
    return this.find(this.channels.find((channel) => channel.loginId === loginId)?.provider ?? '')
  }
}

function loginRecord({ provider, loginId: id, steps: [state] }: Channel) {
  return {
    id,
    status: state === 'pairing' ? 'connected' : state,
    qr_url: `https://im.example.com/${provider}/login/${id}`,
    interval: 1,
    error: state === 'error' ? '平台拒绝了这次登录，请重新扫码。' : undefined,
  }
}
