/*
 * Renders messages to HTML on the server: the English error gives way to a general Chinese text,
 * while the other messages appear unchanged as an element's text.
 */
import { expect, test } from 'vitest'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import FeedbackMessage from './FeedbackMessage.vue'

test.each([
  ['success', 'Unlinked', 'Unlinked'],
  ['info', '已复制 https://site.example/yune/', '已复制 https://site.example/yune/'],
  ['error', 'Forbidden', '操作未完成，请稍后重试。'],
  ['error', '保存失败', '保存失败'],
])('%s: %s', async (tone, message, shown) => {
  expect(await renderToString(createSSRApp(FeedbackMessage, { tone, message }))).toContain(`>${shown}<`)
})
