/*
 * Builds the scripts that read, edit or create files in the user's workspace, and one that sets up
 * a schedule. Each function returns the replies without changing anything itself; changes are made
 * by the write tools, or by a reply that is a function, when its turn comes. File contents go
 * through one helper that turns a refusal into undefined, so missing and binary files need no
 * special handling by its callers.
 */
import { Refusal } from '../../refusal'
import { extensionOf, isReadOnly } from '../../workspace/paths'
import { skillText, trendScript } from '../../samples/texts'
import type { Script } from '../script'
import { fileLink, read, readSkill, serviceTool, write, type Task } from './task'
import { paragraphs, shorten } from './text'

const TREND_SCRIPT = 'etf-trend/backtest.py'

/** Undefined for anything that is not an editable text file. */
function textOf({ user }: Task, path: string): string | undefined {
  try {
    return user.workspace.document(path).content
  } catch (error) {
    // Only a refusal by the workspace means "no text here". Other errors are passed on, so that a
    // real failure is not mistaken for a missing file.
    if (error instanceof Refusal) return undefined
    throw error
  }
}

export function reviewFiles(task: Task): Script {
  const { paths, t, user } = task
  const findings = paths.map((path) => {
    const type = user.workspace.typeOf(path)
    // trimEnd keeps a final newline from counting as a line: "a\nb\n" has 2. An empty file still
    // counts as 1, so undefined is left to mean that there is no text.
    const lines = textOf(task, path)?.trimEnd().split('\n').length
    if (!type) return `- ${path}: ${t('不存在', '不存在', 'not found')}`
    if (type === 'directory') return `- \`${path}\`: ${user.workspace.list(path).length} ${t('项', '項', 'items')}`
    // A file without readable text is described by its size in bytes.
    const size = lines ? `${lines} ${t('行', '行', 'lines')}` : `${user.workspace.file(path).bytes().length} B`
    return `- ${fileLink(path)} ${size}`
  })
  // The findings above are gathered when the script is built. The tools show at most 2000
  // characters of a file, but the line counts cover all of it.
  return [
    { tools: paths.map((path) => read(path, textOf(task, path)?.slice(0, 2000))) },
    {
      say: paragraphs(
        t('已读完你引用的内容：', '已讀完你引用的內容：', 'I have read what you referred to:'),
        findings.join('\n'),
        t('需要我修改或据此回测吗？', '需要我修改或據此回測嗎？', 'Shall I edit it or run a backtest?'),
      ),
    },
  ]
}

/** Edits the first text file referred to, else the sample script. */
export function editFile(task: Task): Script {
  const { t, text, paths } = task
  // Compares with undefined because an empty file is editable too, although its text is falsy.
  const path = paths.find((one) => !isReadOnly(one) && textOf(task, one) !== undefined) ?? TREND_SCRIPT
  // A function, so that the file is read when the edit is due and changes made since the script
  // was built are kept.
  const edited = () => {
    const before = textOf(task, path) ?? trendScript(t)
    // Only an untouched sample can be replaced by its variant with an ATR stop. Any other text
    // keeps its content and gets a note at the end, which is a comment in Python files.
    if (/ATR/.test(text) && before === trendScript(t)) return trendScript(t, { atrStop: true })
    return `${before.trimEnd()}\n\n${extensionOf(path) === 'py' ? '# ' : ''}Yune: ${shorten(text)}\n`
  }
  return [
    () => ({ tools: [read(path, textOf(task, path))] }),
    () => ({
      think: t('只改需要改的地方。', '只改需要改的地方。', 'Change only what was asked for.'),
      tools: [{ ...write(path, edited(), 'edit'), ms: 1800 }],
    }),
    { say: `${t('已按要求修改', '已按要求修改', 'I have edited')} ${fileLink(path)}` },
  ]
}

export function createSkill(task: Task): Script {
  const { t, text } = task
  const path = 'Skills/CustomSkills/my-routine/SKILL.md'
  // `||` rather than `??`, since an empty request must also fall back to the default.
  const description = shorten(text) || t('我的常用流程', '我的常用流程', 'My routine')
  return [
    { tools: [readSkill(task, 'yune-skill-creator'), write(path, skillText(t, 'my-routine', description))] },
    {
      say: `${t('技能已创建，输入 / 即可选用：', '技能已建立，輸入 / 即可選用：', 'Type / to use the new skill:')} ${fileLink(path)}`,
    },
  ]
}

export function createSchedule({ t, user }: Task): Script {
  const title = t('工作日市场小结', '工作日市場摘要', 'Weekday recap')
  const prompt = t(
    '给我一份前一交易日的市场小结。',
    '給我一份前一交易日的市場摘要。',
    'Sum up the news of the last trading day.',
  )
  const rule = { kind: 'cron' as const, cron: '30 8 * * 0-4', timezone: user.edition.timezone, providers: [] }
  return [
    { tools: [serviceTool('yune_schedule_create', { output: rule.cron })] },
    () => {
      // Runs once the tool of the first reply has ended, so a run stopped before that leaves no
      // schedule behind.
      user.schedules.create({ title, prompt, ...rule })
      return {
        say: t(
          `已创建定时任务“${title}”，每个工作日 08:30 运行。可以在“定时任务”页面修改或暂停。`,
          `已建立定時任務「${title}」，每個工作日 08:30 執行。`,
          `"${title}" is scheduled for 08:30 on every weekday.`,
        ),
      }
    },
  ]
}
