/*
 * Holds the wording of step labels in three languages and the two helpers that turn an entry into
 * a string. Texts are grouped by what selects them: the kind of step, its status, or both. The
 * kinds are derived from the first table, and the phrase tables are keyed by them, so a new kind
 * does not compile until it has running and completed phrases.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'

/**
 * The order matters: the tuple is spread into the translator's parameters.
 */
type Text = readonly [zhCN: string, zhTW: string, en: string]

/**
 * "name" is the neutral label, used when no step of the kind has completed; "done" is for a kind
 * with at least one completed step. "as const satisfies" checks the shape and still keeps the
 * exact keys, from which the type below is built.
 */
export const STEP_KINDS = {
  read: { name: ['文件读取', '檔案讀取', 'File read'], done: ['读取了文件', '讀取了檔案', 'Read file'] },
  write: { name: ['文件写入', '檔案寫入', 'File write'], done: ['写入了文件', '寫入了檔案', 'Wrote file'] },
  edit: { name: ['文件编辑', '檔案編輯', 'File edit'], done: ['编辑了文件', '編輯了檔案', 'Edited file'] },
  command: { name: ['命令操作', '指令操作', 'Command'], done: ['运行了命令', '執行了指令', 'Ran command'] },
  web_search: {
    name: ['联网搜索', '網路搜尋', 'Web search'],
    done: ['进行了联网搜索', '進行了網路搜尋', 'Searched the web'],
  },
  web_fetch: { name: ['网页读取', '網頁讀取', 'Page fetch'], done: ['读取了网页', '讀取了網頁', 'Fetched page'] },
  search: { name: ['搜索', '搜尋', 'Search'], done: ['进行了搜索', '進行了搜尋', 'Searched'] },
  file: { name: ['文件操作', '檔案操作', 'File operation'], done: ['处理了文件', '處理了檔案', 'Processed file'] },
  other: { name: ['工具调用', '工具呼叫', 'Tool call'], done: ['调用了工具', '呼叫了工具', 'Called tool'] },
  compaction: {
    name: ['上下文压缩', '上下文壓縮', 'Context compaction'],
    done: ['上下文已压缩', '上下文已壓縮', 'Context compacted'],
  },
} as const satisfies Record<string, { name: Text; done: Text }>

export type StepKind = keyof typeof STEP_KINDS

/** Suffixes of a group's label. */
export const SUFFIXES = {
  cancelled: ['已取消', '已取消', 'Cancelled'],
  uncertain: ['执行结果待确认', '執行結果待確認', 'Result pending confirmation'],
  interrupted: ['已中断', '已中斷', 'Interrupted'],
} as const satisfies Record<string, Text>

/**
 * Keyed by block status. Look a status up with an own-property check first, since the service can
 * send one that has no entry.
 */
export const COMPACTION = {
  running: ['正在压缩上下文…', '正在壓縮上下文…', 'Compacting context…'],
  completed: ['上下文已压缩', '上下文已壓縮', 'Context compacted'],
  skipped: ['无需压缩', '無需壓縮', 'No compaction needed'],
  failed: ['上下文压缩失败', '上下文壓縮失敗', 'Context compaction failed'],
  cancelled: ['上下文压缩已取消', '上下文壓縮已取消', 'Context compaction cancelled'],
} as const satisfies Record<string, Text>

/** The prefix for a file or command name, and the label for a step without one. */
interface Phrase {
  /**
   * Absent for kinds whose label leaves out the file or command. The prefix ends in a space
   * because the name is appended directly: "Reading " and "load.py" give "Reading load.py".
   */
  named?: Text
  /**
   * Must read as a complete label, since nothing is added to it.
   */
  bare: Text
}

/**
 * Compaction is excluded because its texts depend on status alone and have their own table.
 */
export const RUNNING: Record<Exclude<StepKind, 'compaction'>, Phrase> = {
  read: { named: ['正在读取 ', '正在讀取 ', 'Reading '], bare: ['正在读取', '正在讀取', 'Reading file'] },
  write: { named: ['正在写入 ', '正在寫入 ', 'Writing '], bare: ['正在写入', '正在寫入', 'Writing file'] },
  edit: { named: ['正在编辑 ', '正在編輯 ', 'Editing '], bare: ['正在编辑', '正在編輯', 'Editing file'] },
  command: { named: ['正在运行 ', '正在執行 ', 'Running '], bare: ['正在运行命令', '正在執行指令', 'Running command'] },
  search: { bare: ['正在搜索', '正在搜尋', 'Searching'] },
  web_search: { bare: ['正在搜索', '正在搜尋', 'Searching'] },
  web_fetch: { bare: ['正在读取网页', '正在讀取網頁', 'Reading web page'] },
  file: { named: ['正在处理 ', '正在處理 ', 'Processing '], bare: ['正在处理文件', '正在處理檔案', 'Processing file'] },
  other: { bare: ['正在调用工具', '正在呼叫工具', 'Calling tool'] },
}

/**
 * Kinds without a prefix ignore a known name: a completed step of kind "file" reads "Processed
 * file" even when its path is given. Three entries reuse the group texts, so a change there shows
 * here too.
 */
export const COMPLETED: Record<Exclude<StepKind, 'compaction'>, Phrase> = {
  read: { named: ['已读取 ', '已讀取 ', 'Read '], bare: ['已读取', '已讀取', 'Read file'] },
  write: { named: ['已写入 ', '已寫入 ', 'Wrote '], bare: ['已写入', '已寫入', 'Wrote file'] },
  edit: { named: ['已编辑 ', '已編輯 ', 'Edited '], bare: ['已编辑', '已編輯', 'Edited file'] },
  command: { named: ['已运行 ', '已執行 ', 'Ran '], bare: ['已运行命令', '已執行指令', 'Ran command'] },
  search: { bare: ['已搜索', '已搜尋', 'Searched'] },
  web_search: { bare: ['已搜索', '已搜尋', 'Searched'] },
  web_fetch: { bare: STEP_KINDS.web_fetch.done },
  file: { bare: STEP_KINDS.file.done },
  other: { bare: STEP_KINDS.other.done },
}

/** Other outcomes of a command. */
export const COMMAND_ENDS: Record<string, Required<Phrase>> = {
  failed: {
    named: ['运行失败 ', '執行失敗 ', 'Failed to run '],
    bare: ['运行失败命令', '執行失敗指令', 'Failed to run command'],
  },
  cancelled: {
    named: ['已取消运行 ', '已取消執行 ', 'Cancelled '],
    bare: ['已取消运行命令', '已取消執行指令', 'Cancelled command'],
  },
  uncertain: {
    named: ['执行结果待确认 ', '執行結果待確認 ', 'Result pending confirmation: '],
    bare: ['执行结果待确认命令', '執行結果待確認指令', 'Result pending confirmation: command'],
  },
  interrupted: {
    named: ['已中断 ', '已中斷 ', 'Interrupted '],
    bare: ['已中断命令', '已中斷指令', 'Interrupted command'],
  },
}

/**
 * "other" covers statuses besides running and completed, such as failed or cancelled.
 */
export const THINKING = {
  running: ['正在思考', '正在思考', 'Thinking'],
  completed: ['已思考', '已思考', 'Thought'],
  other: ['思考过程', '思考過程', 'Thought process'],
} as const satisfies Record<string, Text>

/** Labels of an agent question, by status. */
export const QUESTION = {
  waiting: ['等待你的选择', '等待你的選擇', 'Waiting for your input'],
  answered: ['已确认意向', '已確認選擇', 'Choice confirmed'],
  cancelled: ['选择已取消', '選擇已取消', 'Choice cancelled'],
  stale: ['选择已过期', '選擇已過期', 'Choice expired'],
} as const satisfies Record<string, Text>

/**
 * Passes all three variants; the translator chooses which one to return.
 */
export const say = (t: Translate, text: Text): string => t(...text)

/**
 * Needs both a prefix and a non-empty name; if either is missing, the bare label is used.
 */
export const phrase = (t: Translate, { named, bare }: Phrase, name: string | undefined): string =>
  named && name ? say(t, named) + name : say(t, bare)
