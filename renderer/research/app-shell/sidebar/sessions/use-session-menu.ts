/*
 * Opens a menu of actions for one conversation and tracks in `openId` which one it belongs to.
 * Right click, keyboard and long press all end in `open`, which builds the entries from the
 * session actions. The menu's `onClose` empties `openId` again, and the menu is closed when its
 * conversation leaves the list or the component unmounts.
 */
import { onUnmounted, shallowRef, watch } from 'vue'
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useContextMenu } from '@/renderer/research/foundation/kit'
import type { SessionListProps } from '../contract'
import { createLongPress } from './long-press'
import type { useSessionActions } from './use-session-actions'

interface Point {
  x: number
  y: number
}

/** A row's context menu, opened by right click, keyboard or long press. */
export function useSessionMenu(
  props: Readonly<SessionListProps>,
  { state, rename, clone, pin, remove }: ReturnType<typeof useSessionActions>,
  onOpenChange: (open: boolean) => void,
) {
  const { t } = useI18n()
  const menu = useContextMenu()
  const openId = shallowRef('')

  function setOpen(id: string): void {
    openId.value = id
    onOpenChange(id !== '')
  }

  function open(session: ResearchSession, button: HTMLElement, at?: Point): void {
    const box = button.getBoundingClientRect()
    /** It may stay open until the command on another row has ended. */
    const entry = (label: string, onSelect: () => unknown, danger = false) => ({
      label,
      danger,
      onSelect,
      // A getter, so each read gives the state at that moment and not the one at opening.
      get disabled() {
        return state.busyIds.length > 0
      },
    })
    menu.open({
      x: at?.x ?? box.left,
      y: at?.y ?? box.bottom + 2,
      label: t('会话操作', '對話操作', 'Conversation actions'),
      sourceElement: button,
      items: [
        entry(t('重命名', '重新命名', 'Rename'), () => rename(session)),
        entry(t('复制会话', '複製對話', 'Copy conversation'), () => clone(session)),
        entry(session.pinned ? t('取消置顶', '取消置頂', 'Unpin') : t('置顶', '置頂', 'Pin'), () => pin(session)),
        entry(t('删除', '刪除', 'Delete'), () => remove([session]), true),
      ],
      onClose: () => setOpen(''),
    })
    // Set after `menu.open`, so that the new id stands even if that call closes an earlier menu
    // and runs its `onClose`.
    setOpen(session.id)
  }

  const press = createLongPress({
    onLongPress(id, button, x, y) {
      // Looked up when the press fires, as the list may have changed since it began; a
      // conversation that is gone opens nothing.
      const session = props.sessions.find((candidate) => candidate.id === id)
      if (session) open(session, button, { x, y })
    },
  })

  function close(): void {
    press.end()
    if (openId.value) menu.close()
  }

  // Runs only when the answer flips, so moving the menu from one listed row to another does not
  // close it.
  watch(
    () => props.sessions.some(({ id }) => id === openId.value),
    (isThere) => {
      if (!isThere) close()
    },
  )
  onUnmounted(() => {
    press.dispose()
    close()
  })

  return {
    openId,
    press,
    close,
    /** The OS fires its own context menu event after a long press. */
    onWanted(session: ResearchSession, button: HTMLElement, at?: Point): void {
      if (!press.hasFired()) open(session, button, at)
    },
  }
}
