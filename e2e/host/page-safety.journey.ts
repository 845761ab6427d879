/*
 * Checks that the content security policy holds against markup placed in the main page, and that
 * the client survives errors and a crash of that page. The first test runs one script inside the
 * page and compares its collected outcome in a single step. The second breaks the page on purpose
 * and follows the effects in the client's log and in the window that replaces it.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { userData } from '../prepared-home'

let client: JourneyClient
afterEach(() => client.quit())

/**
 * Reads the file afresh at each call, so it can be polled while the client still writes.
 */
const log = () => readFileSync(join(userData(client.home), 'logs/startup-update.log'), 'utf8')

test('injected markup runs no script and reaches no foreign host; a report window still works', async () => {
  client = await launchClient({ loggedIn: true })
  const page = await client.window('account-overview')

  // Scripts in a contextual fragment would run when inserted, unlike those set through innerHTML,
  // so the policy is really tested. The inline script, the `onerror` handler, the frame and the
  // fetch break one directive each. The loop returns once four directives are collected and the
  // popup is closed.
  const outcome = await page.evaluate(`(async () => {
    const blocked = new Set()
    const ran = (window.ran = [])
    addEventListener('securitypolicyviolation', (event) => blocked.add(event.effectiveDirective))
    document.body.append(document.createRange().createContextualFragment(
      '<script>ran.push("inline")</script><img src="data:," onerror="ran.push(1)"><iframe src="https://foreign.test">',
    ))
    await fetch('https://foreign.test/').catch(() => undefined)
    const steal = '<script>opener.ran.push("popup")</script>'
    const popup = open(URL.createObjectURL(new Blob([steal], { type: 'text/html' })))

    const report = open('about:blank', '_blank', 'width=1280,height=900')
    report.opener = null
    report.document.write('<style>td { color: red }</style><table><td>1</table><script>document.title = "ran"</script>')
    report.document.close()
    const cell = report.document.querySelector('td')
    cell.addEventListener('click', () => ran.push('wired from outside'))
    cell.click()

    while (blocked.size < 4 || popup?.closed === false) await new Promise((later) => setTimeout(later, 50))
    return {
      ran,
      blocked: [...blocked].sort(),
      report: [report.closed, report.document.title, typeof report.desktopApi, report.getComputedStyle(cell).color],
      camera: (await navigator.permissions.query({ name: 'camera' })).state,
    }
  })()`)

  // The click handler attached by the opener is the one entry in `ran`. The report keeps its red
  // style, but its empty title shows that its own script did not run.
  expect(outcome).toEqual({
    ran: ['wired from outside'],
    blocked: ['connect-src', 'frame-src', 'script-src-attr', 'script-src-elem'],
    report: [false, '', 'undefined', 'rgb(255, 0, 0)'],
    camera: 'denied',
  })
})

test('uncaught errors are logged, and a crashed main page comes back at its route', async () => {
  client = await launchClient({ loggedIn: true })
  const page = await client.window('account-overview')
  // The timer throws outside the evaluation, so the error stays uncaught instead of rejecting this
  // call. The hash sets the route that the page must return to after the crash.
  await page.evaluate(`location.hash = '#/notice'; setTimeout(() => { throw new Error('thrown on purpose') })`)
  await expect.poll(log).toContain('thrown on purpose')

  const session = await page.context().newCDPSession(page)
  // Listens before the crash is sent, so the close cannot be missed.
  const closed = new Promise((resolve) => page.once('close', resolve))
  // The page dies before it can respond.
  session.send('Page.crash').catch(() => undefined)
  await closed

  const reloaded = await client.window('notice')
  await reloaded.getByRole('button', { name: '设置' }).waitFor()
  expect(log()).toContain('页面进程已崩溃')
})
