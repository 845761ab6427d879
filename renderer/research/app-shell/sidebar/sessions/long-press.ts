const PRESS_MS = 500
const MOVE_LIMIT_PX = 10

export interface LongPressOptions {
  onLongPress(id: string, button: HTMLElement, x: number, y: number): void
}

interface Press {
  pointerId: number
  x: number
  y: number
  hasFired: boolean
}

/** A long press opens a row's menu; releasing it does not also open the row. */
export function createLongPress({ onLongPress }: LongPressOptions) {
  let press: Press | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let releaseTimer: ReturnType<typeof setTimeout> | undefined
  /** The next click on this row is part of the press. */
  let suppressedId = ''

  function end(): void {
    clearTimeout(timer)
    press = null
  }

  function onPointerdown(id: string, event: PointerEvent): void {
    end()
    clearTimeout(releaseTimer)
    suppressedId = ''
    if (event.pointerType !== 'touch' || event.button !== 0 || !event.isPrimary) return
    const button = event.currentTarget as HTMLElement
    const own: Press = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, hasFired: false }
    press = own
    timer = setTimeout(() => {
      if (press !== own || !button.isConnected) return
      own.hasFired = true
      suppressedId = id
      onLongPress(id, button, own.x, own.y)
    }, PRESS_MS)
  }

  function onPointermove({ pointerId, clientX, clientY }: PointerEvent): void {
    if (press?.pointerId !== pointerId || press.hasFired) return
    if (Math.hypot(clientX - press.x, clientY - press.y) > MOVE_LIMIT_PX) end()
  }

  function onPointerup({ pointerId }: PointerEvent): void {
    if (press?.pointerId !== pointerId) return
    if (press.hasFired) releaseTimer = setTimeout(() => (suppressedId = ''), PRESS_MS)
    end()
  }

  function onPointercancel({ pointerId }: PointerEvent): void {
    if (press?.pointerId !== pointerId) return
    suppressedId = ''
    end()
  }

  return {
    end,
    onPointerdown,
    onPointermove,
    onPointerup,
    onPointercancel,
    /** True when the click only ends a long press. */
    takesClick(id: string): boolean {
      const isTaken = suppressedId === id
      suppressedId = ''
      return isTaken
    },
    /** The OS may fire its own context menu event after a long press. */
    hasFired: () => Boolean(press?.hasFired) || suppressedId !== '',
    dispose(): void {
      end()
      clearTimeout(releaseTimer)
    },
  }
}
