/*
 * Streams a long answer and checks that the composer is not rendered again meanwhile. The
 * expression walks Vue's tree from `#app` to the first component of a given name and samples its
 * `subTree` once per frame, so several renders within one frame count as one.
 */
import { report, withClient } from './toolkit'

const WINDOW_MS = 3000

/** Counts the frames in which a component was rendered again: every render gives it a new `subTree`. */
const countRenders = (name: string) => `new Promise((resolve) => {
  const find = (node) => {
    if (node?.type?.__name === '${name}') return node.component
    const children = node?.component ? [node.component.subTree] : Array.isArray(node?.children) ? node.children : []
    return children.reduce((found, child) => found ?? find(child), undefined)
  }
  const component = find(document.querySelector('#app')._vnode)
  const trees = new Set()
  const end = performance.now() + ${WINDOW_MS}
  requestAnimationFrame(function sample(now) {
    trees.add(component.subTree)
    if (now < end) requestAnimationFrame(sample)
    else resolve(trees.size - 1)
  })
})`

await withClient({ loggedIn: true }, async (client) => {
  const page = await client.open('/chat')
  const editor = page.getByRole('textbox', { name: '消息内容' })
  await editor.fill('长回答 40000')
  await editor.press('Enter')
  await page.locator('.conversation-timeline .markdown-content').first().waitFor()
  // Lets the landing leave and the new session load.
  await page.waitForTimeout(WINDOW_MS)
  // Both counts cover the same three seconds. The tree of the first sample is subtracted, so a
  // component that is left alone gives 0.
  const [answer, composer] = await Promise.all(
    ['RunRow', 'ChatComposer'].map((name) => page.evaluate<number>(countRenders(name))),
  )
  report('Renders of a streaming answer in three seconds', answer, '')
  report('Renders of the composer meanwhile', composer, '', { atMost: 0 })
})
