import { researchCharge } from './account/charges'
import type { Charge } from './account/ledger'
import type { Asset, AssetKind } from './assets/asset'
import type { Lab, NewAsset } from './assets/lab'
import type { Run } from './runs/run'
import type { Tuning } from './runs/tuning'

/** The chat run that started a job. */
export interface Origin {
  session_id: string
  chat_run_id: string
}

export const runKindOf = ({ kind }: Asset) => (kind === 'factor' ? 'factor_analysis' : 'strategy_backtest')

/** One user's factors and strategies, as the agent and the bills see them. */
export class Library {
  private readonly origins = new Map<Run | Tuning, Origin>()

  constructor(
    private readonly lab: Lab,
    private readonly userId: number,
  ) {}

  /** Most recently changed first. */
  assets = (kind?: AssetKind): Asset[] => this.lab.searchAssets(this.userId, { kind })

  /** The asset of that id, or the one that owns the run, tuning or version of that id. */
  ownerOf(id: string): Asset | undefined {
    const owner = this.assets().find((asset) =>
      [asset, ...asset.tunings, ...asset.versions].some((own) => own.id === id),
    )
    return owner ?? this.lab.findRun(this.userId, id)?.asset
  }

  versionCount = (kind: AssetKind): number => this.assets(kind).flatMap(({ versions }) => versions).length

  /** Whether a message can refer to it. */
  has(kind: string, id: string): boolean {
    const owner = this.ownerOf(id)
    if (!owner) return false
    const tuning = owner.tunings.some((own) => own.id === id) && `${owner.kind}_tuning`
    const version = owner.versions.some((own) => own.id === id) && `${owner.kind}_version`
    return kind === (owner.id === id ? owner.kind : tuning || version || runKindOf(owner))
  }

  /** What "@" can refer to: the assets, then the latest run, tuning and factor version of each. */
  references(query: string) {
    const assets = this.assets().filter(({ title }) => title.toLowerCase().includes(query.trim().toLowerCase()))
    const reference = ({ title, market }: Asset, kind: string, own?: { id: string }) =>
      own ? [{ kind, id: own.id, title, market }] : []
    return [
      ...assets.flatMap((asset) => reference(asset, asset.kind, asset)),
      ...assets.flatMap((asset) => [
        ...reference(asset, runKindOf(asset), asset.runs[0]),
        ...reference(asset, `${asset.kind}_tuning`, asset.tunings[0]),
        ...(asset.kind === 'factor' ? reference(asset, 'factor_version', asset.versions[0]) : []),
      ]),
    ]
  }

  create = (kind: AssetKind, asset: NewAsset): Asset => this.lab.createAsset(this.userId, kind, asset)

  writeSource = (asset: Asset, code: string): void => this.lab.writeSource(asset, code)

  start(job: 'startRun' | 'startTuning', asset: Asset, origin: Origin): Run | Tuning {
    const started = this.lab[job](asset, { sessionId: origin.session_id })
    this.origins.set(started, origin)
    return started
  }

  /** The jobs that the agent started in a conversation. */
  jobsOf(sessionId: string, kind: AssetKind) {
    const records = (jobs: (Run | Tuning)[]) =>
      jobs
        .filter((job) => this.origins.get(job)?.session_id === sessionId)
        .map((job) => {
          const { id, title } = job.asset
          const owner = { [`${kind}_id`]: id, [`${kind}_title`]: title }
          return { id: job.id, title, status: job.value.status, ...owner, origin: this.origins.get(job) }
        })
    const assets = this.assets(kind)
    return {
      runs: records(assets.flatMap(({ runs }) => runs)),
      tunings: records(assets.flatMap(({ tunings }) => tunings)),
    }
  }

  /** The bill of a run that has just ended. A tuning is billed as a whole, when its last candidate ends. */
  chargeFor(runId: string): Charge | undefined {
    const run = this.lab.findRun(this.userId, runId)
    if (!run) return undefined
    const { status, created_at, peak_rss_bytes, metrics, tuning_id } = run.value
    const tuning = this.lab.findTuning(this.userId, String(tuning_id))
    if (tuning?.runs.some(({ live }) => !live.hasEnded)) return undefined
    const succeeded = (tuning?.runs ?? [run]).filter(({ value }) => value.status === 'succeeded').length
    const failure = status === 'cancelled' ? 'cancelled' : 'user'
    return researchCharge({
      id: (tuning ?? run).id,
      createdAt: Date.now(),
      asset: run.asset.kind,
      // A run that a test held back is still billed the one minute that its record shows.
      runtimeMs: Math.min(60_000, (Date.now() - Date.parse(String(created_at))) / (tuning?.runs.length ?? 1)),
      peakBytes: Number(peak_rss_bytes),
      totalReturn: (metrics as { total_return?: number } | undefined)?.total_return,
      failure: succeeded > 0 ? undefined : failure,
      candidates: tuning && (succeeded || tuning.runs.length),
    })
  }
}
