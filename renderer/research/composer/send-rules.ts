/*
 * Classifies a draft as a message, a command to run or a refusal with a notice, and offers the
 * reference checks and notices that go with sending. The draft is trimmed once, then tested from
 * exact forms to general ones, so the order of the tests decides the result.
 */
import { SKILL_CREATOR_PATH } from '@/renderer/research/conversation-engine/references/inline-reference'
import {
  collectReferences,
  parseInlineReferences,
} from '@/renderer/research/conversation-engine/references/message-references'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { COMMAND_WITH_REFERENCES, parseCloneCommand } from './slash-commands'

export type SendIntent =
  | { kind: 'message' }
  | { kind: 'command'; command: '/clone' | '/new' | '/stop' }
  | { kind: 'refusal'; notice: TextTriple }

const DESCRIBE_SKILL: TextTriple = [
  '请描述需求，再发送以创建个人技能',
  '請描述需求，再傳送以建立個人技能',
  'Describe what you need, then send it to create a personal skill',
]
const UNKNOWN_COMMAND: TextTriple = [
  '未知命令，输入 / 查看可用命令',
  '未知命令，輸入 / 查看可用命令',
  'Unknown command. Type / to see the available commands',
]

/** A reference written twice counts once. */
export function referenceCount(text: string): number {
  const { workspaceReferences, assetReferences } = collectReferences(text)
  return workspaceReferences.length + assetReferences.length
}

/**
 * Goes by the file extension in any letter case, so "plot.PNG" counts. Directories and assets do
 * not.
 */
export const referencesImage = (text: string): boolean =>
  collectReferences(text).workspaceReferences.some(
    ({ kind, path }) => kind === 'file' && /\.(?:bmp|gif|jpe?g|png|webp)$/i.test(path),
  )

export const referenceLimitNotice = (limit: number): TextTriple => [
  `当前消息最多添加 ${limit} 个引用资源`,
  `目前訊息最多可加入 ${limit} 個引用資源`,
  `A message can hold at most ${limit} references`,
]

export const NO_MODEL: TextTriple = [
  '暂时没有可用的模型，请稍后重试',
  '暫時沒有可用的模型，請稍後重試',
  'No model is available right now. Try again later',
]

function isOnlySkillCreator(text: string): boolean {
  // The first link must span the whole text, so a single further word makes the draft a real
  // request.
  const match = parseInlineReferences(text).at(0)
  if (match?.from !== 0 || match.to !== text.length) return false
  return match.reference.kind === 'skill' && match.reference.path === SKILL_CREATOR_PATH
}

/** What sending this draft means. "/compact" and "/create_skill" with their arguments travel as messages. */
export function sendIntent(draft: string): SendIntent {
  const text = draft.trim()
  // Both forms name the skill creator without saying what to create.
  if (text === '/create_skill' || isOnlySkillCreator(text)) return { kind: 'refusal', notice: DESCRIBE_SKILL }
  if (!text.startsWith('/')) return { kind: 'message' }
  // A bare "/clone" parses to an empty string, so the test must be against null and not for
  // truthiness.
  if (parseCloneCommand(text) !== null) return { kind: 'command', command: '/clone' }
  // These take no arguments: "/new topic" falls through and is refused as unknown.
  if (text === '/new' || text === '/stop') return { kind: 'command', command: text }
  // Comparing the whole first word refuses "/compactx", while "/compact keep the figures" goes out
  // as a message.
  const [word] = text.split(/\s/, 1)
  if (word !== '/create_skill' && word !== '/compact') return { kind: 'refusal', notice: UNKNOWN_COMMAND }
  if (word === '/compact' && referenceCount(text) > 0) return { kind: 'refusal', notice: COMMAND_WITH_REFERENCES }
  return { kind: 'message' }
}
