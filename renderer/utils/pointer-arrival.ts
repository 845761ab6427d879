/**
 * Listeners that tell when the pointer moves onto an element. The page also moves under a resting pointer, as when a
 * dialog closes: that counts only once the pointer moves. A touch never counts, nor does a move after a press.
 */
export function pointerArrival(onArrive: (event: PointerEvent) => void) {
  let isExpected = false
  return {
    onPointerenter({ pointerType }: PointerEvent): void {
      isExpected = pointerType !== 'touch'
    },
    onPointermove(event: PointerEvent): void {
      if (isExpected) onArrive(event)
      isExpected = false
    },
    onPointerdown(): void {
      isExpected = false
    },
  }
}
