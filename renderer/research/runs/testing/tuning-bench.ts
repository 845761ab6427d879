/*
 * Mounts the real `TuningPanel` on a made-up batch and feeds it live events by hand. `openTuning`
 * replaces three methods of the shared `strategiesApi`, and the panel's own subscription then
 * hands over the callback that is kept in `send`. `changeCandidate` pushes a new version of the
 * batch through it, so it works only after `openTuning` has run and the panel has subscribed. The
 * page must have an element with the id `app`.
 */
import { createApp, h, type App } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { installOverlayScrollbars } from '@/renderer/research/foundation/kit/scrollbars/layer'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { TuningTask } from '@/renderer/research/foundation/records/tunings'
import TuningPanel from '../TuningPanel.vue'

const DAYS = 250

const DATES = Array.from({ length: DAYS }, (_, day) => new Date(Date.UTC(2025, 0, 1 + day)).toISOString().slice(0, 10))

/** A finished batch whose curves cross. */
function batchOf(candidateCount: number, status: string): TuningTask {
  const candidates = Array.from({ length: candidateCount }, (_, index) => {
    // The gain lies between -0.5 and 0.5, so `max_drawdown` below stays negative, between -0.13
    // and -0.03.
    const gain = Math.sin(index * 7.3) / 2
    const curve = DATES.map((t, day) => ({ t, v: (gain * day) / DAYS + Math.sin((day + index) / 9) / 50 }))
    return {
      candidate_id: `c${index}`,
      index,
      run_id: `r${index}`,
      status: 'succeeded',
      parameters: { fast_window: 5 + (index % 40), slow_window: 20 + (index % 90), stop_loss: 0.01 * (index % 7) },
      metrics: { total_return: gain, sharpe: 3 * gain, max_drawdown: -0.08 - gain / 10 },
      performance_preview: { curve },
    }
  })
  return { id: 't1', strategy_id: 's1', status, created_at: '2026-01-05T01:30:00Z', candidates }
}

let app: App | undefined
let batch: TuningTask
let send: (value: TuningTask) => void

/** Opens the tuning pane of a strategy whose latest batch has this many candidates. */
export function openTuning(candidateCount: number, status = 'succeeded'): void {
  // Only one panel is mounted at a time; the former one goes before its batch is replaced.
  app?.unmount()
  batch = batchOf(candidateCount, status)
  // The list comes without candidates, so they reach the panel only through `tuningDetail` or an
  // event.
  strategiesApi.tunings = async () => [{ ...batch, candidates: undefined }]
  strategiesApi.tuningDetail = async () => batch
  strategiesApi.subscribeTuningEvents = (_id, { onValue }) => {
    send = (value) => onValue(value as never, {} as never)
    return { close() {}, getCursor: () => null }
  }
  const asset = { id: 's1', market: 'stock' } as ResearchAsset
  const panel = () => h(TuningPanel, { kind: 'strategy', asset })
  app = createApp(() => h('main', { class: 'yune-next-root', style: 'height: 890px' }, panel()))
  app.mount('#app')
  installOverlayScrollbars(document.querySelector('main')!)
}

export const countElements = (): number => document.querySelectorAll('.tuning-panel *').length

/** A live event about the first candidate, which leaves the others as they are. */
export function changeCandidate(): void {
  const [first, ...others] = batch.candidates!
  // Only the batch, its list and the first candidate are new objects. The others keep their
  // identity, and the random figure makes each event differ from the last.
  batch = { ...batch, candidates: [{ ...first, objective_value: Math.random() }, ...others] }
  send(batch)
}
