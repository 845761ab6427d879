import { onScopeDispose } from 'vue'

/** Returns a function that runs the task on the next frame, once however often it is called, unless the scope stops. */
export function useNextFrame(task: () => void): () => void {
  let frame: number | undefined
  onScopeDispose(() => frame !== undefined && cancelAnimationFrame(frame))
  return () => {
    frame ??= requestAnimationFrame(() => {
      frame = undefined
      task()
    })
  }
}
