import { watch } from 'vue'

const ACTION_KEYS = ['Enter', 'Escape', ' ']
const ACTION_BUTTON = '[role="dialog"] :is(footer button, button.primary, button.danger)'

/** Whether a dialog has opened or closed since the current key press or series of clicks began. */
const dialogChanged = { sinceKeyPress: false, sinceFirstClick: false }

function swallow(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

const matchesTarget = ({ target }: Event, selector: string) => target instanceof Element && !!target.closest(selector)

function onKeyDown(event: KeyboardEvent): void {
  if (!event.repeat) dialogChanged.sinceKeyPress = false
  else if (dialogChanged.sinceKeyPress && ACTION_KEYS.includes(event.key)) swallow(event)
  else if (event.key === 'Enter' && matchesTarget(event, '[role="dialog"]')) {
    if (!matchesTarget(event, 'textarea, [contenteditable]')) swallow(event)
  }
}

function onMouse(event: MouseEvent): void {
  if (event.detail > 1) {
    if (dialogChanged.sinceFirstClick || matchesTarget(event, ACTION_BUTTON)) swallow(event)
  } else if (event.type === 'mousedown') dialogChanged.sinceFirstClick = false
}

function noteDialogChange(): void {
  dialogChanged.sinceKeyPress = dialogChanged.sinceFirstClick = true
}

/**
 * Makes a held key or a double click act once: its repeats neither confirm or dismiss the dialog that it opened, nor
 * press a dialog's action twice, nor reach the page behind the dialog that it closed.
 */
export function useRepeatGuard(isOpen: () => boolean = () => true): void {
  watch(
    isOpen,
    (open, _before, onCleanup) => {
      if (!open) return
      // One set of listeners serves all dialogs and must outlive them; adding it again is a no-op.
      window.addEventListener('keydown', onKeyDown, true)
      for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, onMouse, true)
      noteDialogChange()
      onCleanup(noteDialogChange)
    },
    { immediate: true, flush: 'sync' },
  )
}
