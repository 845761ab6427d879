/*
 * Defines the slash commands on offer, when each may run, and how a clone command is recognised in
 * a text. Availability depends only on the flags passed in, and parsing depends only on the text,
 * so neither keeps state.
 */
import { parseInlineReferences } from '@/renderer/research/conversation-engine/references/message-references'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'

export type MenuCommand = '/clone' | '/compact' | '/new' | '/stop'
/** The menu offers "/create_skill" as a skill, not as a command. */
export type SlashCommand = MenuCommand | '/create_skill'

export const SLASH_COMMANDS: readonly { command: MenuCommand; label: string; description: string }[] = [
  { command: '/clone', label: '复制会话', description: '复制当前会话进度' },
  { command: '/compact', label: '压缩上下文', description: '压缩当前会话上下文，保留摘要' },
  { command: '/new', label: '新建会话', description: '新建一个空白会话' },
  { command: '/stop', label: '停止运行', description: '停止当前运行' },
]

export const COMMAND_WITH_REFERENCES: TextTriple = [
  '控制命令不能携带资源引用；引用和文字已保留，请先移除引用再执行命令。',
  '控制命令不能附帶資源引用；引用與文字已保留，請先移除引用再執行命令。',
  'Commands cannot carry references. Your text and references were kept; remove the references first.',
]

export interface CommandSituation {
  disabled?: boolean
  commandsDisabled?: boolean
  messageBlocked?: boolean
  operationBusy?: boolean
  hasSession?: boolean
  busy?: boolean
  contextMutationBlocked?: boolean
  stopping?: boolean
}

export function isCommandAvailable(command: SlashCommand, situation: CommandSituation, hasModel: boolean): boolean {
  // The four flags named here block every command, whatever the session is doing. The rest
  // describe the session and matter only to some commands.
  const { disabled, commandsDisabled, messageBlocked, operationBusy, ...session } = situation
  const { hasSession, busy, contextMutationBlocked, stopping } = session
  if (disabled || commandsDisabled || messageBlocked || operationBusy || !hasModel) return false
  // Both work on an existing conversation, so they need a session that is idle and open to context
  // changes.
  if (command === '/clone' || command === '/compact') return Boolean(hasSession) && !busy && !contextMutationBlocked
  // Reached by "/new", "/stop" and "/create_skill". A run that is already stopping holds back the
  // last two.
  return command === '/new' || !stopping
}

/** The reference links after "/clone"; null when the text is not that command or holds anything else. */
export function parseCloneCommand(text: string): string | null {
  const start = text.trimStart()
  // A prefix test is enough, since in "/clonex" the leftover "x" makes the final check return
  // null.
  if (!start.startsWith('/clone')) return null
  const rest = start.slice('/clone'.length)
  // Links are cut from the last to the first, because removing an earlier one would shift the
  // offsets of those after it.
  const withoutLinks = parseInlineReferences(rest).reduceRight(
    (left, { from, to }) => left.slice(0, from) + left.slice(to),
    rest,
  )
  // The links come back with their original spacing inside; a bare command gives "", which is
  // distinct from null.
  return withoutLinks.trim() === '' ? rest.trim() : null
}
