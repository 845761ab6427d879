/*
 * Maps a key press in the workbench to one action and runs it. The helpers only choose: they
 * return a function, or a falsy value when the key is not theirs. Panel keys are tried first, then
 * file commands, then movement, and the last two only when the event belongs to the file pane. A
 * key that yields no action keeps its browser behaviour.
 */
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { parentPath } from '../tree/path-rules'
import type { WorkbenchModel } from '../use-workbench'
import { openEntry } from './entry-actions'

export interface ShortcutActions {
  pickFiles(): void
  openMenu(entry: WorkspaceEntry): void
}

type Action = (() => unknown) | false | undefined

/** File keys belong to the file pane. Anywhere else they would act on a selection that the user is not looking at. */
function isForFiles({ target, currentTarget, defaultPrevented, isComposing }: KeyboardEvent): boolean {
  if (defaultPrevented || isComposing || !(target instanceof HTMLElement)) return false
  if (target.isContentEditable || target.matches('input, textarea')) return false
  return target === currentTarget || target.closest('[data-pane="files"]') !== null
}

function panelAction(model: WorkbenchModel, event: KeyboardEvent, { pickFiles }: ShortcutActions): Action {
  if (!event.ctrlKey && !event.metaKey) return undefined
  // With Shift held the key arrives as a capital S, hence the lower case.
  const key = event.key.toLowerCase()
  return key === 's' ? event.shiftKey && (() => model.download()) : key === 'u' && pickFiles
}

function clipboardAction({ tree, operations }: WorkbenchModel, key: string): Action {
  // While text is selected, copying is left to the browser.
  if (key === 'c') return !window.getSelection()?.toString() && (() => operations.setWorkspaceClipboard(false))
  if (key === 'x') return () => operations.setWorkspaceClipboard(true)
  if (key === 'v') return () => operations.pasteWorkspaceClipboard()
  // The keys c, x and v match in lower case only, so with Shift they are passed over; a is taken
  // either way.
  if (key.toLowerCase() !== 'a') return undefined
  return () => tree.selectAll()
}

function commandAction(model: WorkbenchModel, event: KeyboardEvent, { openMenu }: ShortcutActions): Action {
  const { tree, operations } = model
  const { focusedPath, selectedPaths } = tree.selection.value
  const focused = focusedPath === null ? undefined : tree.entryOf(focusedPath)
  switch (event.key) {
    case 'Escape':
      // The first Escape closes the search, and only the next one clears the selection.
      if (tree.search.open) return () => tree.search.close()
      return (focusedPath !== null || selectedPaths.length > 0) && (() => tree.selectOnly(null))
    case 'Delete':
      return selectedPaths.length > 0 && (() => operations.beginFileOperation('delete'))
    case 'F2':
      return selectedPaths.length === 1 && (() => operations.beginFileOperation('rename'))
    case 'F10':
      return event.shiftKey && focused && (() => openMenu(focused))
    case 'Enter':
      // A focused button keeps its own Enter.
      return (
        !(event.target as HTMLElement).matches('button:not(.tree-row)') && focused && (() => openEntry(model, focused))
      )
    default:
      return (event.ctrlKey || event.metaKey) && clipboardAction(model, event.key)
  }
}

function moveAction({ tree }: WorkbenchModel, event: KeyboardEvent): Action {
  const order = tree.visibleOrder.value
  const { focusedPath, selectedPaths } = tree.selection.value
  const rowsToDeleted = tree.rowsToDeleted()
  // The focused row comes first, then the last selected one, then the place of the last deletion.
  const current = focusedPath ?? selectedPaths.at(-1) ?? rowsToDeleted.at(-1)
  const at = order.indexOf(current ?? '')
  const isDeleted = at < 0 && current === rowsToDeleted.at(-1)
  // The last item of rowsToDeleted is taken as the deleted row, the others as rows before it. Say
  // top/b is gone from top, top/a, top/b, top/c: the last remaining row of that list is top/a at
  // 1, so ArrowUp goes to 1 and ArrowDown to 2, now top/c. With nothing to start from, above is -1
  // and ArrowDown goes to 0.
  const above = isDeleted ? order.findLastIndex((path) => rowsToDeleted.includes(path)) : at - 1
  const goTo = (index: number) => () => {
    // Clamped to the list: in six rows, ArrowDown on the last one asks for 6 and gets 5.
    const path = order[Math.max(0, Math.min(order.length - 1, index))]
    tree.select(path, event)
    tree.showRow(path)
  }
  const steps = new Map([
    ['ArrowDown', isDeleted ? above + 1 : at + 1],
    ['ArrowUp', above],
    ['Home', 0],
    ['End', order.length - 1],
  ])
  if (steps.has(event.key)) return order.length > 0 && goTo(steps.get(event.key)!)
  if (focusedPath === null) return undefined

  const toggle = () => tree.toggleDirectory(focusedPath)
  if (event.key === 'ArrowRight') return tree.isDirectory(focusedPath) && !tree.isExpanded(focusedPath) && toggle
  if (event.key !== 'ArrowLeft') return undefined
  if (tree.isExpanded(focusedPath)) return toggle
  // On a file or a collapsed directory, ArrowLeft goes to the parent.
  return () => {
    tree.selectOnly(parentPath(focusedPath))
    tree.showRow(parentPath(focusedPath))
  }
}

export function handleWorkbenchKeydown(model: WorkbenchModel, event: KeyboardEvent, actions: ShortcutActions): void {
  const forFiles = isForFiles(event)
  const command = panelAction(model, event, actions) || (forFiles && commandAction(model, event, actions))
  const action = command || (forFiles && moveAction(model, event))
  if (!action) return
  // Also done for a repeated command that is not run again, so that a held key does not fall
  // through to the browser.
  event.preventDefault()
  // An Escape that was used here must not also act on handlers further out.
  if (event.key === 'Escape') event.stopPropagation()
  // A held key moves on, but pastes or downloads only once.
  if (!(command && event.repeat)) action()
}
