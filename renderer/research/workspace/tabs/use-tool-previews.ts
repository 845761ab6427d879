import { computed, ref, shallowRef, watch } from 'vue'
import { isSkillFilePath, type ToolPreview } from '@/renderer/research/conversation-view/steps/step-paths'

/**
 * Read-only tabs of the skill files that the agent read. Their text comes from `listed`, so it follows the run.
 * `admits` tells whether that many previews fit beside the other tabs.
 */
export function useToolPreviews(listed: () => readonly ToolPreview[], admits: (previewCount: number) => boolean) {
  const openIds = shallowRef<readonly string[]>([])
  const shownId = ref<string | null>(null)
  /** Paths by id of the previews that were asked for before they were listed. */
  const waiting = new Map<string, string>()

  const find = (id: string | null) => listed().find((preview) => preview.id === id && isSkillFilePath(preview.path))
  const open = computed(() => openIds.value.flatMap((id) => find(id) ?? []))
  const shown = computed(() => open.value.find(({ id }) => id === shownId.value))

  function add(id: string): boolean {
    waiting.delete(id)
    if (openIds.value.includes(id)) return true
    if (!admits(openIds.value.length + 1)) return false
    openIds.value = [...openIds.value, id]
    return true
  }

  function openToolPreview({ id, path }: ToolPreview): void {
    if (!isSkillFilePath(path)) return
    if (find(id)?.path !== path) waiting.set(id, path)
    else if (add(id)) shownId.value = id
  }

  function show(id: string | null): void {
    shownId.value = id
  }

  function closeToolPreview(id: string): void {
    openIds.value = openIds.value.filter((other) => other !== id)
    if (shownId.value === id) shownId.value = null
  }

  watch(listed, () => {
    for (const id of openIds.value) if (!find(id)) closeToolPreview(id)
    const opened = [...waiting].filter(([id, path]) => find(id)?.path === path && add(id))
    shownId.value ??= opened.at(-1)?.[0] ?? null
  })

  return { open, shown, show, openToolPreview, closeToolPreview }
}
