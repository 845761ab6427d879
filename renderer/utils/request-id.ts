export interface RequestIdMemo {
  /** The id to send with this payload: the former one as long as the payload stays the same. */
  idFor(payload: unknown): string
  /** After a definite answer the next attempt is a new request. */
  forget(): void
}

/** Lets a repeated attempt whose first outcome is unknown be recognised as the same request. */
export function createRequestIdMemo(makeId: () => string = () => crypto.randomUUID()): RequestIdMemo {
  let known: { payload: string; id: string } | undefined
  return {
    idFor(payload) {
      const text = JSON.stringify(payload)
      if (known?.payload !== text) known = { payload: text, id: makeId() }
      return known.id
    },
    forget() {
      known = undefined
    },
  }
}
