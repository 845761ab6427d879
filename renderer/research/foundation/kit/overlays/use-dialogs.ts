/*
 * Lets code ask the user something and await the answer. `provideDialogs` puts each request into a
 * queue together with the resolver of its promise, and returns the queue to the component that
 * draws the dialogs. That component answers through `resolveRequest`, which settles the promise.
 * `useDialogs` hands the asking side to components below the provider.
 */
import { inject, onScopeDispose, provide, shallowReactive, type InjectionKey } from 'vue'
import type { KitContent } from '../content'

export interface DialogRequest {
  title?: KitContent
  description?: KitContent
  descriptionPlacement?: 'header' | 'body'
  hideHeaderDivider?: boolean
  className?: string
  /** Above the field of a prompt. */
  label?: string
  defaultValue?: string
  placeholder?: string
  cancelVariant?: 'primary' | 'secondary' | 'outline' | 'ghost' | 'danger'
  cancelLabel?: string
  confirmLabel?: string
  danger?: boolean
  /** Done once the user confirms. The dialog stays meanwhile and can still be cancelled; false counts as cancelled. */
  action?: { run(): Promise<boolean>; busyLabel: string }
}

/** A string is a prompt's input; null means cancelled. */
type DialogResult = true | string | null

export interface QueuedDialog {
  id: number
  kind: 'confirm' | 'prompt'
  options: DialogRequest
  settle: (result: DialogResult) => void
}

export interface DialogService {
  confirm(request: DialogRequest): Promise<boolean>
  prompt(request: DialogRequest): Promise<string | null>
  cancelAll(): void
}

const DIALOGS_KEY: InjectionKey<DialogService> = Symbol.for('corvane-client.yune-next.dialogs')

/** The app-wide queue of confirm and prompt dialogs. */
export function provideDialogs() {
  // Shallow, so the list is tracked while the requests stay the plain objects that were pushed.
  const queue = shallowReactive<QueuedDialog[]>([])
  let lastId = 0

  const ask = (kind: QueuedDialog['kind'], options: DialogRequest) =>
    new Promise<DialogResult>((settle) => queue.push({ id: ++lastId, kind, options, settle }))

  function resolveRequest(request: QueuedDialog, value: DialogResult): void {
    const at = queue.indexOf(request)
    // A request that was already answered or cancelled is ignored, so a second answer has no
    // effect.
    if (at < 0) return
    queue.splice(at, 1)
    request.settle(value)
  }

  function cancelAll(): void {
    // `splice(0)` empties the queue before the first promise settles. Waiting confirms then yield
    // false and prompts null, also when the provider's scope ends.
    for (const request of queue.splice(0)) request.settle(null)
  }
  onScopeDispose(cancelAll)

  provide(DIALOGS_KEY, {
    confirm: async (options) => (await ask('confirm', options)) === true,
    // The cast checks nothing: a prompt must be settled with its input or null, not with true.
    prompt: async (options) => (await ask('prompt', options)) as string | null,
    cancelAll,
  })
  return { queue, resolveRequest }
}

export function useDialogs(): DialogService {
  const service = inject(DIALOGS_KEY, null)
  if (!service) throw new Error('useDialogs must be used within DialogProvider')
  return service
}
