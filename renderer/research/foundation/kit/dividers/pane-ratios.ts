export type NavigatorPane = 'files' | 'factors' | 'strategies'

/** Shares of the navigator's height. */
export type PaneRatios = Record<NavigatorPane, number>

export const DEFAULT_PANE_RATIOS: PaneRatios = { files: 0.4, factors: 0.3, strategies: 0.3 }

export const MIN_PANE_HEIGHT = 96

/** From top to bottom. */
const PANES: readonly NavigatorPane[] = ['files', 'factors', 'strategies']

/** What the divider above `pane` resizes: the nearest open panes on both sides. Undefined when a side has none. */
export function panesAround(
  pane: NavigatorPane,
  collapsed: Readonly<Record<NavigatorPane, boolean>>,
): { before: NavigatorPane; after: NavigatorPane } | undefined {
  const at = PANES.indexOf(pane)
  const isOpen = (other: NavigatorPane) => !collapsed[other]
  const before = PANES.slice(0, at).findLast(isOpen)
  const after = PANES.slice(at).find(isOpen)
  return before && after && { before, after }
}

export function normalizePaneRatios({ files, factors, strategies }: PaneRatios): PaneRatios {
  const sum = files + factors + strategies
  if (!Number.isFinite(sum) || sum <= 0) return { ...DEFAULT_PANE_RATIOS }
  return { files: files / sum, factors: factors / sum, strategies: strategies / sum }
}

/** The smallest share that either pane of a pair may have. */
export const minimumShare = (pairHeight: number): number =>
  pairHeight > 2 * MIN_PANE_HEIGHT ? Math.min(0.48, MIN_PANE_HEIGHT / pairHeight) : 0.05

export function pairShare(ratios: PaneRatios, before: NavigatorPane, after: NavigatorPane): number {
  const sum = ratios[before] + ratios[after]
  return sum > 0 ? ratios[before] / sum : 0.5
}

/** Gives `before` its share of the pair; the third pane keeps its height. */
export function splitPair(
  ratios: PaneRatios,
  before: NavigatorPane,
  after: NavigatorPane,
  share: number,
  pairHeight: number,
): PaneRatios {
  const minimum = minimumShare(pairHeight)
  const allowed = Math.min(1 - minimum, Math.max(minimum, share))
  const sum = ratios[before] + ratios[after]
  return { ...ratios, [before]: sum * allowed, [after]: sum * (1 - allowed) }
}
