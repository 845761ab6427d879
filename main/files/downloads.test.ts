/*
 * Tests how downloads and reports are named, written and announced, on real files in the temporary
 * home of a FakeShell. Each test gets a fresh shell, and with it a downloads folder that does not
 * exist yet. Page downloads go through the handler that savePageDownloads registers, and their
 * outcome is read from the shell's recorded notifications and error boxes. Saving goes on after
 * that handler has answered, hence the waits.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeShell } from '../desktop/testing/fake-shell'
import {
  notifyDownloadSaved,
  sanitizeDownloadName,
  saveDownloadExclusive,
  savePageDownloads,
  saveReportFile,
} from './downloads'

let shell: FakeShell
let folder: string
const bytes = (text: string) => new TextEncoder().encode(text)

beforeEach(() => {
  shell = new FakeShell()
  folder = shell.app.path('downloads')
})

// Long names keep a head and a tail around '…': 139 + 1 + 40 makes 180 characters, with both
// extensions in the tail. In the emoji case the cut would fall between the two halves of a
// surrogate pair, so the emoji goes entirely and 179 remain. A device name counts without its
// extension, so 'con.txt' changes and 'CONSOLE.txt' does not. The mark that reverses text is
// dropped, while the joiners that Persian and emoji need stay.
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
  [`${'a'.repeat(300)}.exe.docx`, `${'a'.repeat(139)}…${'a'.repeat(31)}.exe.docx`],
  [`${'a'.repeat(138)}📈${'b'.repeat(60)}`, `${'a'.repeat(138)}…${'b'.repeat(40)}`],
  ['结算单\u202excod.exe', '结算单xcod.exe'],
  ['می\u200cخواهم 👩\u200d💻.txt', 'می\u200cخواهم 👩\u200d💻.txt'],
  ['研报.URL', '研报.URL.download'],
  ['研报.url\u200f. ', '研报.url.download'],
])('the name %j becomes %j', (name, safe) => expect(sanitizeDownloadName(name)).toBe(safe))

test('two saves of one name keep both files', async () => {
  // The subarray is a view of 'second' inside a larger buffer; writing the whole buffer would put
  // the dashes into the file.
  const whole = bytes('--second--')
  // Both saves start before either has finished, so the second name has to come from a failed
  // attempt to claim the first, not from an earlier look at the folder.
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
  // The spy sits on the prototype that open files share, so the failure comes at the write, when
  // the file may already exist.
  const write = vi.spyOn(await fileHandles(), 'writeFile').mockRejectedValue(full)
  await expect(saveDownloadExclusive(folder, 'a.csv', bytes('x'))).rejects.toThrow('磁盘空间不足，无法保存下载文件')
  write.mockRestore()
  // An empty folder shows that the unfinished file was removed.
  expect(readdirSync(folder)).toEqual([])
  await saveDownloadExclusive(folder, 'a.csv', bytes('x'))
  // A folder below a regular file cannot exist. This error gets the general message, and the
  // anchored pattern makes sure that nothing is added to it.
  const insideFile = join(folder, 'a.csv', 'b')
  await expect(saveDownloadExclusive(insideFile, 'a.csv', bytes('x'))).rejects.toThrow(/^无法保存下载文件$/)
})

/** What all open files have in common. */
async function fileHandles(): Promise<FileHandle> {
  // The prototype is reached through an open file, and this test file is one sure to exist.
  const file = await open(import.meta.filename)
  await file.close()
  return Object.getPrototypeOf(file)
}

test("a page's own file is saved and announced, a failure says why, and the web's files are the user's choice", async () => {
  savePageDownloads(shell)
  const window = shell.createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  const log = { window, url: 'blob:file:///1', name: '趋势:日志.txt' }
  const read = async () => bytes('一行').buffer
  // True means that the client takes the file. It is returned before the saving is done, so the
  // result is awaited below.
  expect(shell.startDownload({ ...log, read })).toBe(true)
  await vi.waitFor(() => expect(shell.notifications).toMatchObject([{ body: '趋势-日志.txt\n点击打开文件' }]))
  expect(readFileSync(join(folder, '趋势-日志.txt'), 'utf8')).toBe('一行')

  // The box names the file as the page did, colon included, and gives a Chinese message in place
  // of the English error.
  shell.startDownload({ ...log, read: () => Promise.reject(new Error('Render frame was disposed')) })
  await vi.waitFor(() =>
    expect(shell.errorBoxes).toEqual([{ title: '下载失败', message: '趋势:日志.txt\n下载内容无效', about: window }]),
  )
  // A file from the web is declined, and the count below confirms that neither it nor the failed
  // read left anything in the folder.
  expect(shell.startDownload({ url: 'https://example.com/a.txt', name: 'a.txt', read })).toBe(false)
  expect(readdirSync(folder)).toHaveLength(1)
})

test('a report is an HTML file under a free name', () => {
  // FakeShell does not create the downloads folder, so it is made before the first save.
  mkdirSync(folder)
  const save = (name: unknown) => basename(saveReportFile(folder, name, bytes('')).filePath)
  expect(save('summary')).toBe('summary.html')
  expect(save('summary.html')).toBe('summary-1.html')
  // The extension is recognised in any case, so '.HTML' gets no second one.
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
  // With no program to open the file, the click falls back to showing it in its folder.
  shell.openFile = () => Promise.reject(new Error('no program'))
  onClick?.()
  await vi.waitFor(() => expect(shell.shownInFolder).toEqual(['/downloads/a.csv']))
})

// The last extension decides, in any case, so 'report.pdf.JS' counts as a script. A name without
// an extension is not opened either; such files are shown in their folder.
test.each(['report.pdf.JS', '因子.pyz', '策略.xlsm', '报告.html', '程序'])('a click never opens %s', (name) => {
  notifyDownloadSaved(shell, name)
  shell.notifications[0].onClick?.()
  expect({ openedFiles: shell.openedFiles, shownInFolder: shell.shownInFolder }).toEqual({
    openedFiles: [],
    shownInFolder: [name],
  })
})
