import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { STORAGE_KEYS } from '@/common/storage-keys'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setLanguage, setViewport } from '../page'
import { shareDemoRun } from '../steps/research'
import { auditView } from './page-audit'
import { demoViews, firstConversation, NEW_USER_VIEWS, type Prepared, type View } from './research-views'
import { simplifiedTexts } from './simplified-texts'

const LIMIT_MS = 900_000

type Language = 'zh-CN' | 'zh-TW' | 'en'
type Look = { theme: 'dark' | 'light'; size: 'phone' | 'smallest' | 'largest'; skipAccessibility?: boolean }

/** Each language meets both themes and both sizes. */
const PLANS: Record<Language, { edition: string; api: string; questions: string[]; looks: Look[] }> = {
  'zh-CN': {
    edition: 'corvane',
    api: '/velkoApi/yune/api',
    questions: ['排版', '所有步骤'],
    looks: [
      { theme: 'dark', size: 'smallest' },
      { theme: 'light', size: 'largest' },
    ],
  },
  en: {
    edition: 'zwk',
    api: '/zwkApi/yune/api',
    questions: ['markdown', 'every step'],
    looks: [
      { theme: 'light', size: 'smallest' },
      { theme: 'dark', size: 'largest', skipAccessibility: true },
    ],
  },
  'zh-TW': {
    edition: 'zwk',
    api: '/zwkApi/yune/api',
    questions: ['排版', '所有步驟'],
    looks: [
      { theme: 'dark', size: 'smallest', skipAccessibility: true },
      { theme: 'light', size: 'largest', skipAccessibility: true },
    ],
  },
}

const REDIRECTS = {
  '/settings': '/profile',
  '/backtests': '/strategies',
  '/optimizations': '/strategies',
  '/skills': '/chat',
}

/** A blurred backdrop is slow to draw in the large window, so one dialog and one drawer stand for the rest. */
const DIALOGS_AT_BOTH_SIZES = ['notifications', 'bill']

/** Controls that are named by what they do ("打开个人中心") and show a value (the user's name). */
const NAMED_BY_PURPOSE = [
  'aria-label="(打开(个人中心|因子|策略)|通知中心|保存策略|(回测)?(开始|结束)日期|回退至|引用 V|查看|突出显示|采用示例|切换到下一张)',
  'composer-model-butto',
  // The text of an open directory includes its entries.
  'role="treeitem"',
]

const auditOptions = (language: Language) => ({
  // These fade out, and slide under the pointer to show the rest.
  mayYield: ['.yune-sliding-text'],
  accepted: [
    // The other languages have the same controls.
    new RegExp(`^label-content-name-mismatch: .*(${language === 'zh-CN' ? NAMED_BY_PURPOSE.join('|') : ''})`),
    // Each tab has its close button beside it.
    /^aria-required-children: <div class="strip"/,
  ],
})

/** Regions whose texts are, wholly or partly, the same in every language. */
const ALWAYS_CHINESE = [
  '.research > .header',
  '.message-actions, .conversation-navigator, .markdown-workspace-link, .markdown-workspace-image-open',
  '.asset-navigator, .preview-bar',
  '.library-cards, .asset-document, .symbol-drawer, .candidate-drawer, .share-poster, .public-share',
  '.market-page',
]

async function addConversation(client: JourneyClient, edition: string, questions: string[]): Promise<string> {
  const { session_ids } = await client.control<{ session_ids: string[] }>('site', `research/${edition}/chat`, {
    conversations: [{ title: questions[0], rounds: questions.map((text) => ({ text })) }],
  })
  return session_ids[0]
}

async function prepare(client: JourneyClient, language: Language): Promise<Prepared> {
  const { edition, api, questions } = PLANS[language]
  await client.control('site', 'market', { tickMs: 0 })
  return {
    conversationId: await addConversation(client, edition, questions),
    factorShare: (await shareDemoRun(client, 'factor', api)).token,
    backtestShare: (await shareDemoRun(client, 'strategy', api)).token,
  }
}

/** Changes the theme without a reload, so that the view stays as it is. */
async function show(page: Page, { theme, size }: Look): Promise<void> {
  await setViewport(page, size)
  await page.evaluate(`document.documentElement.dataset.theme = localStorage['${STORAGE_KEYS.researchTheme}'] = '${theme}'
    dispatchEvent(new Event('storage'))`)
}

async function auditViews(client: JourneyClient, language: Language, views: View[]): Promise<string[]> {
  const page = await client.mainWindow()
  const visible = (selector: string) => page.locator(selector).filter({ visible: true }).first()
  const { looks } = PLANS[language]
  const problems: string[] = []
  // Contrast cannot be judged in the middle of a fade.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  for (const { name, route, clicks = [], focus, ready, isPopup, isPublic } of views) {
    await show(page, looks[0])
    if (route) await client.open(route)
    for (const selector of clicks) await visible(selector).click()
    if (focus) {
      // Only a focus that the keyboard gives opens a popup.
      await page.keyboard.press('Tab')
      await visible(focus).focus()
    }
    await visible(ready).waitFor()
    // No tooltip stays open.
    await page.mouse.move(600, 10)
    const ownLooks = isPopup && !DIALOGS_AT_BOTH_SIZES.includes(name) ? looks.slice(0, 1) : looks
    const onPhone = isPublic ? looks.map((look): Look => ({ ...look, size: 'phone' })) : []
    for (const look of [...ownLooks, ...onPhone]) {
      await show(page, look)
      problems.push(
        ...(await auditView(page, `${language} ${look.size} ${name}`, { ...auditOptions(language), ...look })),
      )
    }
    const untranslated = language === 'zh-CN' ? [] : await simplifiedTexts(page, ALWAYS_CHINESE)
    problems.push(...untranslated.map((text) => `${language} ${name}: "${text}" is not translated`))
    if (isPopup) {
      await page.keyboard.press('Escape')
      await page.locator('[role=dialog]').waitFor({ state: 'detached' })
    }
  }
  return problems
}

test(
  'every view of the domestic edition is whole and accessible, also for a new user',
  async () => {
    const { client, page } = await startJourney()
    const problems = await auditViews(client, 'zh-CN', demoViews(await prepare(client, 'zh-CN')))

    await client.control('site', 'research/corvane/reset', { empty: true })
    await client.open('/factors')
    await page.reload()
    problems.push(...(await auditViews(client, 'zh-CN', NEW_USER_VIEWS)))
    const conversationId = await addConversation(client, 'corvane', ['你好'])
    problems.push(...(await auditViews(client, 'zh-CN', [firstConversation(conversationId)])))
    expect(problems).toEqual([])

    for (const [from, to] of Object.entries(REDIRECTS)) {
      await client.open('/schedules')
      await page.getByText('还没有定时任务').waitFor()
      await client.open(from)
      await expect.poll(() => page.url()).toContain(`#${to}`)
    }
  },
  LIMIT_MS,
)

test.for(['en', 'zh-TW'] as const)(
  'every view of the overseas edition is whole and translated in %s',
  { timeout: LIMIT_MS },
  async (language) => {
    const { client, page } = await startJourney({ edition: 'zwk' })
    await setLanguage(page, language)
    expect(await auditViews(client, language, demoViews(await prepare(client, language)))).toEqual([])
  },
)
