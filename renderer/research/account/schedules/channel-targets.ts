/*
 * Names the delivery channels, decides whether a channel can be used and words its state for the
 * user. The two checks differ in strictness: being ready needs a bound channel in a positive
 * state, while being deliverable rules out just the states that stop a choice. A bound channel
 * that is `blocked` is therefore deliverable but not ready.
 */
import { IM_PROVIDERS } from '@/renderer/research/foundation/kit/marks/im-providers'
import { sanitizeServerMessage } from '@/renderer/research/foundation/errors/sanitize'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { ChannelTarget } from '@/renderer/research/foundation/records/schedules'
import { ownEntry } from '@/renderer/utils/values'

export const isKnownProvider = (provider: string): boolean => IM_PROVIDERS.some((known) => known === provider)

/**
 * Gives undefined for a provider without a target; the checks below take that as not usable, and
 * the description as an unknown status.
 */
export type TargetLookup = (provider: string) => ChannelTarget | undefined

/** The profile page calls "feishu" Lark in English. */
const PROVIDER_LABELS: Record<string, TextTriple> = {
  feishu: ['飞书', '飛書', 'Feishu'],
  dingtalk: ['钉钉', '釘釘', 'DingTalk'],
  weixin: ['微信', '微信', 'WeChat'],
}

const PUSH_STATE_TEXTS: Record<string, TextTriple> = {
  unavailable: ['暂不可投递', '暫不可投遞', 'Temporarily unavailable'],
  blocked: ['暂不可投递', '暫不可投遞', 'Temporarily unavailable'],
  unknown: ['状态未知', '狀態未知', 'Status unknown'],
  needs_context: ['需要重新建立私聊上下文', '需要重新建立私訊脈絡', 'A new private chat context is required'],
  unsupported: [
    '该平台暂不支持主动投递',
    '此平台暫不支援主動投遞',
    'This platform does not support proactive delivery',
  ],
  unbound: ['尚未绑定', '尚未綁定', 'Not connected'],
  needs_pairing: ['需要完成身份配对', '需要完成身分配對', 'Pairing required'],
}

/**
 * Gives undefined for a provider without a label here, so the caller has to supply a name.
 */
export function channelProviderLabel(provider: string, t: Translate): string | undefined {
  const label = ownEntry(PROVIDER_LABELS, provider)
  return label && t(...label)
}

export const conversationLabel = (t: Translate): string => t('Yune 对话', 'Yune 對話', 'Yune conversation')

export const isChannelReady = (target?: ChannelTarget): boolean =>
  target?.bound === true && ['ready', 'can_attempt'].includes(target.push_state ?? '')

/** A channel that is only down for now may still be chosen. */
export const canDeliverToChannel = (target?: ChannelTarget): boolean =>
  target?.bound === true &&
  target.requires_pairing !== true &&
  !['unbound', 'needs_pairing', 'unsupported'].includes(target.push_state ?? '')

/**
 * The order of the tests matters. Pairing comes before readiness, so a bound channel in state
 * `ready` that still requires pairing is described as needing it.
 */
export function describeChannelTarget(target: ChannelTarget | undefined, t: Translate): string {
  if (!target) return t(...PUSH_STATE_TEXTS.unknown)
  if (target.requires_pairing === true) return t(...PUSH_STATE_TEXTS.needs_pairing)
  if (target.bound !== true) return t('未绑定', '未綁定', 'Not connected')
  if (isChannelReady(target)) return t('可投递', '可投遞', 'Ready to deliver')
  const state = target.push_state || 'unknown'
  const stateText = ownEntry(PUSH_STATE_TEXTS, state)
  // A usable reason from the service wins over the fixed text. A state that has no text is shown
  // as it came.
  return sanitizeServerMessage(target.reason) ?? (stateText ? t(...stateText) : state)
}
