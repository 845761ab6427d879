import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeShell } from '../desktop/testing/fake-shell'
import { notifyDownloadSaved, sanitizeDownloadName, saveDownloadExclusive, saveReportFile } from './downloads'

let shell: FakeShell
let folder: string
const bytes = (text: string) => new TextEncoder().encode(text)

beforeEach(() => {
  shell = new FakeShell()
  folder = shell.app.path('downloads')
})

test.each([
  ['../../etc/passwd', 'passwd'],
  ['C:\\Users\\me\\报告.pdf', '报告.pdf'],
  ['report:2024?.csv', 'report-2024-.csv'],
  ['con.txt', '_con.txt'],
  ['CONSOLE.txt', 'CONSOLE.txt'],
  ['LPT1', '_LPT1'],
  ['..', 'download'],
  ['   ', 'download'],
  [undefined, 'download'],
  ['a'.repeat(300), 'a'.repeat(180)],
])('the name %j becomes %j', (name, safe) => expect(sanitizeDownloadName(name)).toBe(safe))

test('two saves of one name keep both files', async () => {
  const whole = bytes('--second--')
  const saved = await Promise.all([
    saveDownloadExclusive(folder, 'data.csv', bytes('first')),
    saveDownloadExclusive(folder, 'data.csv', whole.subarray(2, 8)),
  ])
  expect(readdirSync(folder).sort()).toEqual(['data-1.csv', 'data.csv'])
  expect(saved.map(({ filePath }) => readFileSync(filePath, 'utf8'))).toEqual(['first', 'second'])
  await expect(saveDownloadExclusive(folder, 'data.csv', 'text')).rejects.toThrow('下载内容无效')
})

test('a file that cannot be saved leaves nothing behind, and the reason is in Chinese', async () => {
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  const write = vi.spyOn(await fileHandles(), 'writeFile').mockRejectedValue(full)
  await expect(saveDownloadExclusive(folder, 'a.csv', bytes('x'))).rejects.toThrow('磁盘空间不足，无法保存下载文件')
  write.mockRestore()
  expect(readdirSync(folder)).toEqual([])
  await saveDownloadExclusive(folder, 'a.csv', bytes('x'))
  const insideFile = join(folder, 'a.csv', 'b')
  await expect(saveDownloadExclusive(insideFile, 'a.csv', bytes('x'))).rejects.toThrow(/^无法保存下载文件$/)
})

/** What all open files have in common. */
async function fileHandles(): Promise<FileHandle> {
  const file = await open(import.meta.filename)
  await file.close()
  return Object.getPrototypeOf(file)
}

test('a report is an HTML file under a free name', () => {
  mkdirSync(folder)
  const save = (name: unknown) => basename(saveReportFile(folder, name, bytes('')).filePath)
  expect(save('summary')).toBe('summary.html')
  expect(save('summary.html')).toBe('summary-1.html')
  expect(save('Other.HTML')).toBe('Other.HTML')
  expect(save(undefined)).toBe('账户绩效报告.html')
  expect(() => saveReportFile(folder, 'x', 7)).toThrow('导出内容无效')
})

test('a click on the notification opens the file, or shows it in its folder', async () => {
  notifyDownloadSaved(shell, '/downloads/a.csv')
  const [{ title, body, onClick }] = shell.notifications
  expect({ title, body }).toEqual({ title: '下载完成', body: 'a.csv\n点击打开文件' })
  onClick?.()
  expect(shell.openedFiles).toEqual(['/downloads/a.csv'])
  shell.openFile = () => Promise.reject(new Error('no program'))
  onClick?.()
  await vi.waitFor(() => expect(shell.shownInFolder).toEqual(['/downloads/a.csv']))
})

test.each(['report.pdf.JS', '因子.pyz', '策略.xlsm', '报告.html', '程序'])('a click never opens %s', (name) => {
  notifyDownloadSaved(shell, name)
  shell.notifications[0].onClick?.()
  expect({ openedFiles: shell.openedFiles, shownInFolder: shell.shownInFolder }).toEqual({
    openedFiles: [],
    shownInFolder: [name],
  })
})
