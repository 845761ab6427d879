const globals = globalThis as unknown as Record<string | symbol, unknown>

/** A function that the adapter exposed, removed from the global scope so that the page cannot call it. */
export function takeBinding<F>(name: string): F {
  const binding = globals[name] as F
  delete globals[name]
  return binding
}

/** Lets the adapter call a function in this page. */
export function exposeToAdapter(name: string, action: (...args: never[]) => void): void {
  Object.defineProperty(globals, Symbol.for(name), { value: action })
}
