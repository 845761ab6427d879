/** What the user wants, however often it is asked for. */
export interface Wish {
  /** The backend knows a repetition by it. */
  id: string
  /** When it was first asked for. */
  time: number
  /** The user knows that it is done. */
  isTold?: boolean
  ends?: string
  /** The attempt that was made last. */
  latest?: object
}

/** Those that may be repeated. They belong to the window: a repetition carries the same id also after the page was left. */
const wishes = new Map<string, Wish>()

/** The wish behind a command: an earlier one when this only repeats it. */
export function wishOf({ key, ends, payload }: { key: string; ends?: string; payload?: unknown }): Wish {
  for (const [name, wish] of wishes) {
    if (!wish.ends || !`${key} `.startsWith(`${wish.ends} `)) continue
    // After this start, the next stop is another one, and a late response to the earlier one is news.
    wishes.delete(name)
    wish.isTold = false
  }
  const name = JSON.stringify([key, payload])
  const wish = wishes.get(name) ?? { id: crypto.randomUUID(), time: Date.now(), ends }
  if (ends || payload) wishes.set(name, wish)
  return wish
}

/** The outcome of an order is known: the next one is another. */
export function fulfil(wish: Wish): void {
  for (const [name, each] of wishes) if (each === wish && !wish.ends) wishes.delete(name)
}
