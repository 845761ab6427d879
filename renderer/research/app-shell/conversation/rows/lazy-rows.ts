import { defineAsyncComponent } from 'vue'

// What shows messages and answers, which an empty page does without. Once loaded, it renders at once.

const loadRunRow = () => import('./RunRow.vue')
const loadMarkdown = () => import('@/renderer/research/conversation-view/markdown/MarkdownContent.vue')

export const RunRow = defineAsyncComponent(loadRunRow)
export const MarkdownContent = defineAsyncComponent(loadMarkdown)

/** Call it in time for the first message. */
export function loadRows(): void {
  void loadRunRow()
  void loadMarkdown()
}
