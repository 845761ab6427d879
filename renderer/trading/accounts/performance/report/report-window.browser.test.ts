import { expect, onTestFinished, test } from 'vitest'
import { openReportWindow, showReport } from './report-window'

test('a report loads only from the web, wherever its markup names something else', async () => {
  const report = openReportWindow()!
  onTestFinished(() => report.close())
  // A page that is not a file itself refuses files before it asks the policy, so another scheme stands for them.
  const places =
    '<style>h1 { background: url(ftp://host/a.png); color: rgb(1, 2, 3) }</style><h1 style="mask: url(ftp://host/b.png)">报告</h1>'
  showReport(report, places, '报告')
  const blocked: string[] = []
  report.document.addEventListener('securitypolicyviolation', (event) => blocked.push(event.effectiveDirective))
  await expect.poll(() => blocked).toEqual(['img-src', 'img-src'])
  expect(report.getComputedStyle(report.document.querySelector('h1')!).color).toBe('rgb(1, 2, 3)')
})
