const NEAR_EDGE_PX = 4
const FULL_FADE_PX = 52

/** Fade strength at each edge of a scroll container. */
export function scrollFade({ scrollTop, scrollHeight, clientHeight }: Record<string, number>) {
  const range = scrollHeight - clientHeight
  const bottom = Math.min(1, Math.max(0, (range - scrollTop - NEAR_EDGE_PX) / FULL_FADE_PX))
  return { top: scrollTop > NEAR_EDGE_PX, bottom: range > NEAR_EDGE_PX ? bottom : 0 }
}
