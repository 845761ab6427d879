import type { FastifyInstance } from 'fastify'
import type { ResearchContext } from '../editions'
import { PlannedRuns, type RunPlan } from '../runs/planned-runs'
import { registerResultRoutes } from '../runs/result-routes'
import { registerRunRoutes, registerTuningRoutes } from '../runs/run-routes'
import { registerShareRoutes } from '../runs/share-routes'
import { Access } from './access'
import { ASSET_KINDS, type AssetKind } from './asset'
import { registerAssetRoutes, registerVersionRoutes } from './asset-routes'
import { DEMO_USER_ID, labOf, runsOf } from './lab'

/** The body of `POST /simulator/research/<edition>/lab`; what it leaves out stays as it is. */
interface LabInstructions {
  /** Time between two steps of a run. */
  stepMs?: number
  /** Runs wait in this stage (a backtest halfway through "simulation"); null lets them go on. */
  holdAt?: string | null
  /** The next run to start fails. */
  failNext?: boolean
  /** The next run to start breaks off halfway and makes a second attempt. */
  restartNext?: boolean
  /** Breaks the event stream of every run and tuning under way. */
  dropStreams?: boolean
  /** Leaves these streams open, but they carry nothing more. */
  silenceStreams?: boolean
  validationMs?: number
  /** Changes a document behind its editor's back. */
  edit?: { id: string; code?: string; title?: string; description?: string }
  /** Starts a tuning of the asset with this id. */
  tune?: string
  /** Fills the demo user's library with this many more assets. */
  crowd?: { kind: AssetKind; count: number }
}

/** Factors and strategies with their runs below `api`, and their control routes on `site`. */
export function registerLab(api: FastifyInstance, site: FastifyInstance, context: ResearchContext): void {
  const lab = labOf(context)
  const planned = new PlannedRuns()
  for (const kind of ASSET_KINDS) {
    const access = new Access(context, kind)
    registerAssetRoutes(api, access)
    registerVersionRoutes(api, access)
    registerRunRoutes(api, access, planned)
    registerTuningRoutes(api, access, planned)
    registerShareRoutes(api, access)
    if (kind === 'strategy') registerResultRoutes(api, access)
  }

  const controls = `/simulator/research/${context.edition.capabilities.edition}`
  site.post(`${controls}/runs`, async (request) => {
    planned.plan(request.body as RunPlan)
    return { code: 0 }
  })

  site.post(`${controls}/lab`, async (request, reply) => {
    const { edit, tune, crowd, dropStreams, silenceStreams, ...pace } = request.body as LabInstructions
    const assets = lab.allAssets
    const [edited, tuned] = [edit?.id, tune].map((id) => assets.find((asset) => asset.id === id))
    if ((edit && !edited) || (tune && !tuned)) return reply.code(404).send({ detail: 'unknown asset' })

    lab.pace.stepMs = pace.stepMs ?? lab.pace.stepMs
    lab.pace.failNext = pace.failNext ?? lab.pace.failNext
    lab.pace.restartNext = pace.restartNext ?? lab.pace.restartNext
    lab.validationMs = pace.validationMs ?? lab.validationMs
    if (pace.holdAt !== undefined) lab.pace.holdAt = pace.holdAt
    const all = [...runsOf(assets), ...assets.flatMap(({ tunings }) => tunings)]
    for (const { live } of all.filter(({ isPlaying }) => isPlaying)) {
      if (dropStreams) live.drop(true)
      if (silenceStreams) live.silence()
    }
    if (edit && edited) {
      const { code, title = edited.title, description = edited.description } = edit
      if (code !== undefined) lab.writeSource(edited, code)
      if (title !== edited.title || description !== edited.description) lab.configure(edited, { title, description })
    }
    for (let at = 1; crowd && at <= crowd.count; at++) {
      const market = lab.markets[at % lab.markets.length]
      lab.createAsset(DEMO_USER_ID, crowd.kind, { title: `样本 ${String(at).padStart(4, '0')}`, market })
    }
    return { code: 0, tuning_id: tuned && lab.startTuning(tuned).id }
  })
}
