const room = globalThis as unknown as Record<string | symbol, unknown>

/** A function that the adapter exposed, taken away from the page's own code. */
export function takeBinding<F>(name: string): F {
  const binding = room[name] as F
  delete room[name]
  return binding
}

/** Lets the adapter call a function in this page. */
export function reachable(name: string, action: (...args: never[]) => void): void {
  Object.defineProperty(room, Symbol.for(name), { value: action })
}
