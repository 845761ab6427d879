/** A small typed event source for the adapters. */
export class EventSource<Events> {
  private readonly listeners = new Map<keyof Events, Set<(payload: never) => void>>()

  on<E extends keyof Events>(event: E, listener: (payload: Events[E]) => void): () => void {
    const known = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, known)
    // A listener added twice for an event is held once, and either returned function removes it.
    known.add(listener as (payload: never) => void)
    return () => known.delete(listener as (payload: never) => void)
  }

  emit<E extends keyof Events>(event: E, payload: Events[E]): void {
    // Iterates over a copy, so listeners added or removed during an emit change only later ones.
    for (const listener of [...(this.listeners.get(event) ?? [])]) (listener as (payload: Events[E]) => void)(payload)
  }
}
