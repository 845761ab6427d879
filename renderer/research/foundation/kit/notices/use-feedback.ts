import { inject, onScopeDispose, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { FeedbackStore, makeScopeKey, type FeedbackController } from './feedback-store'

const STORE_KEY: InjectionKey<FeedbackStore> = Symbol.for('corvane-client.yune-next.feedback-store')
const SCOPE_KEY: InjectionKey<FeedbackController> = Symbol.for('corvane-client.yune-next.feedback-scope')

/** A new store for the subtree of the calling component. */
export function provideFeedbackStore(): void {
  provide(STORE_KEY, ownStore())
}

export function provideFeedbackScope(current: () => FeedbackController): void {
  const controller = liveController(current)
  provide(STORE_KEY, controller.store)
  provide(SCOPE_KEY, controller)
}

export const injectFeedbackScope = (): FeedbackController | null => inject(SCOPE_KEY, null)

/**
 * The notices of the given scope, or else of the surrounding one. The result stays valid across a full clear;
 * work that must post nothing after a clear takes its controller from `forScope` before it starts.
 */
export function useFeedback(scopeKey?: MaybeRefOrGetter<string | null | undefined>): FeedbackController {
  const around = injectFeedbackScope()
  const store = around?.store ?? inject(STORE_KEY, null) ?? ownStore()
  return liveController(() => store.forScope(toValue(scopeKey) ?? around?.scopeKey ?? makeScopeKey('local')))
}

const liveController = (current: () => FeedbackController): FeedbackController => ({
  get scopeKey() {
    return current().scopeKey
  },
  get store() {
    return current().store
  },
  get items() {
    return current().items
  },
  notify: (notice) => current().notify(notice),
  dismiss: (id) => current().dismiss(id),
  clear: () => current().clear(),
  clearAll: () => current().clearAll(),
  forScope: (key) => current().forScope(key),
})

function ownStore(): FeedbackStore {
  const store = new FeedbackStore()
  onScopeDispose(store.retain())
  return store
}
