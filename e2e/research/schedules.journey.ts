/*
 * Three journeys cover scheduled tasks: the life of one task with its conflicts and lost
 * responses, the execution history, and the overseas edition. The recorders made by recordRequests
 * collect request bodies in the background, so the tests can check what was sent as well as what
 * the page shows. That is how they tell a repeated request from a new one and a double click from
 * two actions. loseNextResponse and touchSchedules prepare the trouble and have to run before the
 * click that meets it.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setLanguage } from '../page'
import { closeDialog } from '../steps/controls'

const API = '/velkoApi/yune/api'

/**
 * Names have to match exactly here, or 重试 would also find 重试投递.
 */
const button = (within: Page | Locator, name: string) => within.getByRole('button', { name, exact: true })
const row = (page: Page, name: string) => page.getByRole('article', { name, exact: true })
/**
 * Makes the versions known to the page out of date, so that its next change is refused as a
 * conflict.
 */
const touchSchedules = (client: JourneyClient) =>
  client.control('site', 'research/corvane/account', { touchSchedules: true })

async function choose(page: Page, label: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

/** The bodies of the requests with this method whose path matches. */
function recordRequests(page: Page, method: string, path: RegExp): Record<string, unknown>[] {
  // Returned while still empty and filled by the listener later on, so callers keep the array and
  // read it after their clicks.
  const bodies: Record<string, unknown>[] = []
  page.on('request', (request) => {
    // The whole address is tested, so a pattern ending in $ skips longer paths: /schedules$ does
    // not match the address of a run. A request without a body adds null and still counts.
    if (request.method() === method && path.test(request.url())) bodies.push(request.postDataJSON())
  })
  return bodies
}

/** The service handles the next POST, but the client sees a failure. */
const loseNextResponse = (client: JourneyClient) =>
  client.setFaults('site', [{ path: `${API}/schedules`, method: 'POST', status: 502, afterwards: true, times: 1 }])

test('a task is previewed, created, run, paused, edited against a conflict and deleted', async () => {
  const { client, page } = await startJourney({ route: '/schedules' })
  const creations = recordRequests(page, 'POST', /\/schedules$/)
  const runs = recordRequests(page, 'POST', /\/runs$/)
  const toggles = recordRequests(page, 'PATCH', /\/schedules\//)
  const deletions = recordRequests(page, 'DELETE', /\/schedules\//)
  const form = page.getByRole('form')
  const errors = () => form.getByRole('alert').allTextContents()
  await page.getByRole('tab', { name: '任务列表 3' }).waitFor()

  // An error shows once its field has been left, and all of them after an attempt.
  await button(page, '新建任务').click()
  await form.getByLabel('任务名称').focus()
  expect(await errors()).toEqual([])
  await form.getByRole('radio', { name: 'IM 通讯' }).check()
  // Moving on to the radio button leaves the name field, which brings up its error. The missing
  // channel is reported as soon as this kind of delivery is chosen.
  expect(await errors()).toEqual(['请填写任务名称。', '请选择至少一个 IM 投递渠道。'])
  expect(await form.getByRole('checkbox', { name: /钉钉/ }).isDisabled()).toBe(true)
  await form.getByRole('checkbox', { name: /飞书/ }).check()
  await button(page, '创建任务').click()
  // The channel's error has gone with the choice made, while the attempt adds the error of the
  // prompt, a field not yet visited.
  expect(await errors()).toEqual(['请填写任务名称。', '请填写发给 AI 的任务提示词。'])

  // The spaces around the name are not sent, as the recorded request shows further down.
  await form.getByLabel('任务名称').fill(' 纽约快报 ')
  await form.getByLabel('定时发送内容').fill('汇总今天的新闻')
  await choose(page, '重复规则', '工作日（周一至周五）')
  await form.getByLabel('重复时间').click()
  // Digits alone are enough: 930 becomes 09:30, which the preview confirms.
  await page.keyboard.type('930')

  // The chooser's keys neither close the dialog nor submit it, and a second Enter chooses nothing.
  const zone = form.getByRole('combobox', { name: '时区' })
  await zone.click()
  // Escape may close just the list. The form has to remain, and typing then searches for a zone
  // again.
  await page.keyboard.press('Escape')
  await page.keyboard.type('new york')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  // The offset is -04 or -05 depending on daylight saving time, so both are accepted.
  expect(await zone.inputValue()).toMatch(/^纽约（UTC-0[45]:00）$/)
  await form.getByText('切换时区会改变实际触发时刻').waitFor()
  await zone.click()
  await page.mouse.click(300, 400)
  await page.getByRole('listbox').waitFor({ state: 'detached' })

  await button(form, '预览').click()
  const previewed = form.getByRole('listitem')
  await expect.poll(() => previewed.filter({ hasText: '09:30' }).count()).toBe(3)
  await form.getByLabel('重复时间').press('End')
  await page.keyboard.press('ArrowUp')
  // Arrow up has changed 09:30 to 09:31. The preview no longer fits the form and has to disappear.
  expect(await previewed.count()).toBe(0)

  // The task does get created, but the user is told that it failed. Sending it again must not
  // create a second one.
  await loseNextResponse(client)
  await button(page, '创建任务').click()
  await form.getByText('定时任务请求失败，请稍后重试。').waitFor()
  // The first request is repeated as it was, and what was typed since follows as a change.
  await form.getByLabel('任务名称').fill('纽约早报')
  await button(page, '创建任务').dblclick()
  await page.getByText('任务已保存').waitFor()
  // Three tasks became four and not five, so the repeated request was recognised as the same.
  await page.getByRole('tab', { name: '任务列表 4' }).waitFor()
  const sent = { title: '纽约快报', cron: '31 9 * * 0-4', timezone: 'America/New_York', providers: ['feishu'] }
  // Lists exactly two requests, the second equal to the first in all its fields. Weekdays count
  // from Monday as 0 here, so Monday to Friday is 0-4.
  expect(creations).toEqual([expect.objectContaining(sent), creations[0]])
  const task = row(page, '纽约早报')
  expect(await task.textContent()).toMatch(/飞书 · 可投递.*工作日 09:31 · America\/New_York.*下次执行：.* 09:31/)

  // A retried run keeps its request id; a run after a result has a new one.
  await client.control('site', 'research/corvane/chat', { speed: 0.05 })
  await loseNextResponse(client)
  await button(task, '立即运行').click()
  const failure = page.getByRole('region', { name: '操作提示' }).getByRole('alert')
  await failure.waitFor()
  // The delay holds the button down for 60 ms on each click, which gives the page time to react to
  // the first before the second arrives.
  await button(task, '立即运行').dblclick({ delay: 60 })
  await page.getByText('立即运行请求已受理。').waitFor()
  expect(await failure.count()).toBe(0)
  // The chat was slowed down above so that the earlier run is still going on when this one is
  // asked for.
  await button(task, '立即运行').click()
  await page.getByText('上一次执行尚未结束。').waitFor()
  // Compares the list with its own first entry, as the id is not known in advance: the first two
  // requests are equal and the third differs.
  expect(runs).toEqual([runs[0], runs[0], expect.not.objectContaining(runs[0])])

  // Comes after the page has read the task, so the pause below is sent with an outdated version.
  await touchSchedules(client)
  await button(task, '暂停').click()
  await page.getByText('任务已被其他操作更新，列表已刷新，请重试。').waitFor()
  await button(task, '暂停').dblclick({ delay: 60 })
  await task.getByText('已暂停').waitFor()
  // The refused pause named version 2 and the repeated one 3, taken from the refreshed list. A
  // third entry would mean that the double click was sent twice.
  expect(toggles).toEqual([2, 3].map((expected_version) => ({ enabled: false, expected_version })))

  await button(task, '编辑').click()
  await form.getByLabel('任务名称').fill('纽约晨报')
  // The change happens while the form is open, so the first save warns the user and the second one
  // overwrites.
  await touchSchedules(client)
  await button(page, '保存修改').click()
  await form.getByText('任务已在别处更改，再次保存将覆盖该更改。').waitFor()
  await button(page, '保存修改').click()

  const renamed = row(page, '纽约晨报')
  await button(renamed, '删除任务').click()
  await button(page.getByRole('dialog', { name: '删除定时任务？' }), '取消').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Cancelling must not send anything.
  expect(deletions).toHaveLength(0)
  await button(renamed, '删除任务').click()
  await page.getByRole('dialog', { name: '删除定时任务？' }).getByRole('button').last().click()
  await page.getByRole('tab', { name: '任务列表 3' }).waitFor()

  // The history outlives the task and leads to its conversation.
  await page.getByRole('tab', { name: '执行记录' }).click()
  // The record keeps the name the task had when it ran, 纽约早报, although the task was renamed before
  // it was deleted. That is why the older locator still finds it.
  await button(task, '打开会话').click()
  await page.getByRole('main').getByText('汇总今天的新闻').first().waitFor()
})

test('the history pages, retries a delivery and never shows another task’s records', async () => {
  const { client, page } = await startJourney({ route: '/schedules' })
  const retries = recordRequests(page, 'POST', /\/deliveries\/feishu\/retry$/)
  const records = page.getByRole('article')
  await button(row(page, '开盘前小结'), '执行记录').click()
  await button(page, '加载更多').click()
  await expect.poll(() => records.count()).toBeGreaterThan(20)
  // The retry below has to update its record in place, without dropping the pages already loaded
  // or adding an entry.
  const listed = await records.count()
  await page.getByText('跳过原因：当日休市。').waitFor()

  await button(records.first(), '重试投递').dblclick({ delay: 60 })
  await records.first().getByText('已送达').waitFor()
  expect(retries).toHaveLength(1)
  expect(await records.count()).toBe(listed)

  await page.getByRole('tab', { name: /任务列表/ }).click()
  await client.setFaults('site', [{ path: `${API}/schedule-occurrences`, method: 'GET', status: 500, times: 1 }])
  await button(row(page, '每周持仓复盘'), '执行记录').click()
  await page.getByText('定时任务请求失败，请稍后重试。').waitFor()
  // The first task's records must not stay on screen under the second task's filter while its own
  // cannot be read.
  expect(await records.count()).toBe(0)
  await button(page, '重试').click()
  await page.getByText('暂无执行记录').waitFor()
  await button(page, '清除').click()
  // Clearing the filter starts again with the first page of all records, which holds 20.
  await expect.poll(() => records.count()).toBe(20)
})

test('overseas, a one-time task has no IM delivery and its save goes on without the editor', async () => {
  const { page } = await startJourney({ route: '/schedules', edition: 'zwk' })
  await setLanguage(page, 'en')
  await button(page, 'New task').click()
  const form = page.getByRole('form', { name: 'New scheduled task' })
  await form.getByLabel('Task name').fill('Midnight check')
  await form.getByLabel('Scheduled prompt').fill('Check prices')
  // The first journey chose the delivery with a radio button; in this edition there is nothing to
  // choose.
  expect(await form.getByRole('radio').count()).toBe(0)
  await choose(page, 'Schedule type', 'One-time')
  await form.getByLabel('Start date').click()
  // Key presses go to the focused element, so the calendar has to have taken the focus before the
  // arrow key is sent.
  await page.locator('[data-calendar-date]:focus').waitFor()
  // Going from the field into its calendar does not count as leaving the field, so no error may
  // show yet.
  expect(await page.getByText('Choose a start date.').count()).toBe(0)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await form.getByLabel('Start time').fill('0015')

  let release = () => {}
  // The function passed to Promise runs at once, so release already holds the real resolve when it
  // is called later.
  const released = new Promise<void>((resolve) => (release = resolve))
  // Keeps the save waiting until release is called, which leaves time to close the dialog while it
  // is under way.
  await page.route('**/api/schedules', (route) => released.then(() => route.continue()))
  await button(page, 'Create task').click()
  await button(page, 'Saving…').waitFor()
  await closeDialog(page)
  release()

  const task = row(page, 'Midnight check')
  // The zone is that of the machine running the test, so the pattern accepts any name.
  await task.getByText(/^One-time · Starts .* 00:15 · [\w/]+$/).waitFor()
  // The dialog hands the focus back once it has faded out, and a key press waits for no button to be enabled.
  await button(page, 'New task').and(page.locator(':focus')).waitFor()
  // A trial click waits until the button can be clicked but does not click it, which supplies the
  // wait that the key press lacks.
  await button(task, 'Pause').click({ trial: true })
  await button(task, 'Pause').press('Enter')
  // The button changes its name but keeps the focus, so a keyboard user does not lose the place.
  await button(task, 'Enable').and(page.locator(':focus')).waitFor()
  // Playwright asks the newest matching route first, so this one takes precedence over the earlier
  // one for a single request. The pattern ends at schedules and therefore leaves requests for a
  // single task alone.
  await page.route('**/api/schedules', (route) => route.abort(), { times: 1 })
  await button(task, 'Enable').click()
  await button(page, 'Retry').click()
  await task.getByText('Enabled').waitFor()
})
