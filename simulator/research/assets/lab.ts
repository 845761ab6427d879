/*
 * Keeps the assets of one edition's users in memory and carries out the changes to them. `labOf`
 * hands out one `Lab` for each context, and a user's library comes into being when it is first
 * asked for. Edits go through `writeSource` and `configure`, which raise separate revision
 * counters. Runs, versions and tunings work on cloned drafts, so later edits don't reach them. A
 * started run plays in the background at the shared pace and is then reported to the listeners.
 */
import type { ResearchContext } from '../editions'
import type { MarketKind } from '../market/instruments'
import type { Market } from '../market/market'
import { matches } from '../market/routes'
import { Pace } from '../runs/pace'
import { Run, type RunOptions } from '../runs/run'
import { Tuning } from '../runs/tuning'
import { draftOf, type Asset, type AssetKind, type CodeType, type Draft, type Version } from './asset'
import { fillDemoLibraries } from './demo'
import { newId, partId } from './ids'
import { defaultParameters } from './parameters'
import { factorSource, formulaSource, strategySource } from './samples'
import { declaredParameters, withParameters } from './source'

export interface NewAsset {
  title: string
  description?: string
  /**
   * Any string is accepted here and for `code_type`; `createAsset` falls back to the lab's first
   * market and to Python when it can't use the value.
   */
  market?: string
  /** Without it the asset gets a valid sample. */
  code?: string
  code_type?: string
  sessionId?: string
}

export interface FinishedRun {
  userId: number
  kind: AssetKind
  runId: string
  assetId: string
  title: string
  status: string
  credits: number
  sessionId?: string
  finishedAt: string
}

export const DEMO_USER_ID = 10037

/**
 * The weak keys let a lab go together with its context.
 */
const labs = new WeakMap<ResearchContext, Lab>()

export function labOf(context: ResearchContext): Lab {
  if (!labs.has(context))
    labs.set(context, new Lab(context.market, context.edition.capabilities.markets as MarketKind[]))
  return labs.get(context)!
}

/** The factors and strategies of one edition's users, with their versions, runs and tunings. */
export class Lab {
  readonly pace = new Pace()
  /** How long the check of a saved source stays pending. */
  validationMs = 600
  private readonly libraries = new Map<number, Asset[]>()
  private readonly listeners: ((run: FinishedRun) => void)[] = []

  constructor(
    readonly market: Market,
    readonly markets: MarketKind[],
  ) {}

  /** Deleted ones too. */
  assetsOf(userId: number): Asset[] {
    if (!this.libraries.has(userId)) {
      // The empty list must be stored before the demo is filled in: `createAsset` calls `assetsOf`
      // again, which would otherwise start the filling anew without end.
      this.libraries.set(userId, [])
      if (userId === DEMO_USER_ID) fillDemoLibraries(this, userId)
    }
    // This is the live list, not a copy; `createAsset` adds to it in place.
    return this.libraries.get(userId)!
  }

  /** For the control routes and the public reads, which have no user. */
  get allAssets(): Asset[] {
    // Makes sure that the demo assets can be found even if nobody has opened that library yet.
    this.assetsOf(DEMO_USER_ID)
    return [...this.libraries.values()].flat()
  }

  createAsset(userId: number, kind: AssetKind, given: NewAsset, id = newId()): Asset {
    const market = this.markets.find((own) => own === given.market) ?? this.markets[0]
    // A strategy is Python even when a formula is asked for.
    const type: CodeType = kind === 'factor' && given.code_type === 'formula' ? 'formula' : 'python'
    const factorSample = () => (type === 'formula' ? formulaSource() : factorSource(market))
    const sample = kind === 'strategy' ? strategySource(market) : factorSample()
    const now = new Date().toISOString()
    // Only a missing `code` gets the sample; an empty string is kept. With `checkedAt` at 0 a new
    // asset is never pending.
    const asset: Asset = {
      id,
      kind,
      userId,
      market,
      title: given.title,
      description: given.description ?? '',
      code: given.code ?? sample,
      code_type: type,
      factor_binding: null,
      sessionId: given.sessionId,
      parameters: defaultParameters(kind, market, Date.now()),
      source_revision: 1,
      config_revision: 1,
      checkedAt: 0,
      created_at: now,
      updated_at: now,
      deleted_at: null,
      versions: [],
      runs: [],
      tunings: [],
    }
    this.assetsOf(userId).unshift(asset)
    return asset
  }

  findAsset(userId: number, id: string): Asset | undefined {
    return this.assetsOf(userId).find((asset) => asset.id === id && !asset.deleted_at)
  }

  /**
   * A filter that is left out lets everything through. Filtering makes a new array, so the sort
   * doesn't disturb the library's own order, and ISO times in UTC sort correctly as text.
   */
  searchAssets(userId: number, { kind, q, market }: { kind?: AssetKind; q?: string; market?: string } = {}): Asset[] {
    return this.assetsOf(userId)
      .filter((asset) => !asset.deleted_at && (!kind || asset.kind === kind) && (!market || asset.market === market))
      .filter(({ title, description, code }) => matches(q, title, description, code))
      .sort((a, b) => b.updated_at.localeCompare(a.updated_at))
  }

  /**
   * Saving the same code again counts as a new revision too, and the check becomes pending once
   * more.
   */
  writeSource(asset: Asset, code: string): void {
    asset.code = code
    asset.source_revision++
    asset.checkedAt = Date.now() + this.validationMs
    asset.updated_at = new Date().toISOString()
  }

  configure(
    asset: Asset,
    changes: Partial<Pick<Asset, 'title' | 'description' | 'parameters' | 'factor_binding'>>,
  ): void {
    // The values are taken over as they are, not cloned. Callers that pass parts of a stored draft
    // clone them first, as `restore` does, or later edits could reach into a version.
    Object.assign(asset, changes)
    asset.config_revision++
    asset.updated_at = new Date().toISOString()
  }

  /** Makes an earlier state the working copy; the title stays. */
  restore(asset: Asset, draft: Draft): void {
    const { code, parameters, factor_binding } = draftOf(draft)
    this.writeSource(asset, code)
    this.configure(asset, { parameters, factor_binding })
  }

  /** Takes over the parameters of a tuning's candidate. The rest of the code may be newer, and stays. */
  applyParameters(asset: Asset, candidate: Draft): void {
    // Only the declared values move into the current code. If the source has a window of 60 and
    // the candidate 30, the window becomes 30 and the other lines stay.
    this.writeSource(asset, withParameters(asset.code, declaredParameters(candidate.code)))
    // A strategy's tuning only varies what its source declares.
    if (asset.kind === 'factor') this.configure(asset, { parameters: draftOf(candidate).parameters })
  }

  saveVersion(asset: Asset, draft: Draft, given: Pick<Version, 'name' | 'description' | 'run_id'>): Version {
    // The number and the id both follow from the count, so versions must not be removed from the
    // list, or a later one would repeat them.
    const version = asset.versions.length + 1
    const created_at = new Date().toISOString()
    asset.baseVersion = {
      ...given,
      id: partId(asset.id, `version-${version}`),
      asset,
      version,
      created_at,
      draft: draftOf(draft),
    }
    asset.versions.unshift(asset.baseVersion)
    return asset.baseVersion
  }

  /**
   * Deleted assets are searched as well, so a binding still resolves after its factor is deleted.
   */
  findVersion(userId: number, id: string | undefined): Version | undefined {
    return this.assetsOf(userId)
      .flatMap(({ versions }) => versions)
      .find((version) => version.id === id)
  }

  /**
   * The binding comes from the draft, not from the asset, so an older draft gets the factor
   * version that it was bound to.
   */
  boundVersion({ userId }: Asset, { factor_binding }: Draft): Version | undefined {
    return factor_binding ? this.findVersion(userId, factor_binding.factor_version_id) : undefined
  }

  /** A run that is not started yet and that no list shows. */
  createRun(asset: Asset, draft: Draft, options: Partial<RunOptions> = {}): Run {
    const bound = this.boundVersion(asset, draft)
    // The options come last so that a given id wins over the new one; the demo relies on this for
    // its fixed ids.
    return new Run(this.market, asset, draftOf(draft), { id: newId(), bound, ...options })
  }

  startRun(asset: Asset, { sessionId }: { sessionId?: string } = {}): Run {
    const run = this.createRun(asset, asset, { sessionId })
    asset.runs.unshift(run)
    // Nothing waits for the run: the caller gets it at once, already listed, and follows its
    // progress there.
    void run.play(this.pace).then(() => this.report(run))
    return run
  }

  startTuning(asset: Asset, { sessionId }: { sessionId?: string } = {}, draft: Draft = asset): Tuning {
    const tuning = new Tuning(this, asset, draftOf(draft), { id: newId(), sessionId })
    asset.tunings.unshift(tuning)
    void tuning.play(this.pace, (run) => this.report(run))
    return tuning
  }

  /** The runs of tuning candidates too. */
  findRun(userId: number, id: string): Run | undefined {
    return runsOf(this.assetsOf(userId)).find((run) => run.id === id)
  }

  findTuning(userId: number, id: string): Tuning | undefined {
    return this.assetsOf(userId)
      .flatMap(({ tunings }) => tunings)
      .find((tuning) => tuning.id === id)
  }

  onRunFinished(listener: (run: FinishedRun) => void): void {
    this.listeners.push(listener)
  }

  /**
   * The title is the asset's at the moment of reporting, which may differ from the one in the
   * run's draft. Listeners are called in the order they were added.
   */
  private report({ id: runId, asset, sessionId, value }: Run): void {
    const finished: FinishedRun = {
      userId: asset.userId,
      kind: asset.kind,
      runId,
      assetId: asset.id,
      title: asset.title,
      sessionId,
      status: String(value.status),
      credits: Number(value.charged_credits),
      finishedAt: String(value.finished_at),
    }
    for (const listener of this.listeners) listener(finished)
  }
}

export const runsOf = (assets: Asset[]): Run[] =>
  assets.flatMap(({ runs, tunings }) => [...runs, ...tunings.flatMap((tuning) => tuning.runs)])
