import type { FastifyInstance } from 'fastify'
import { ok } from '../responses'
import { mainContractOf } from '../world/instruments'
import type { Workflow } from '../world/state'
import { Refusal, type World } from '../world/world'

const LIMIT_MS = 10_000

/** A saved version as the research service sends it. */
interface StrategyVersion {
  id: string
  strategy_id: string
  strategy_title: string
  version: number
  name: string
  market: string
  code: string
}

/** The user's saved research strategies. The backend reads them from the research service, with the user's login. */
export function researchVersionRoutes(service: FastifyInstance, world: World, sitePort: number): void {
  service.get('/api/v1/workflows/researchStrategyVersions', async ({ headers }) => {
    const workflows = (await readVersions(sitePort, headers.authorization)).map(workflowOf)
    // Units are bound by version id, so the backend keeps every version that it has offered.
    const { state } = world
    state.workflows = [...state.workflows.filter(({ id }) => !workflows.some((read) => read.id === id)), ...workflows]
    return ok(workflows.map(optionOf).sort((a, b) => Number(b.available) - Number(a.available)))
  })
}

async function readVersions(sitePort: number, authorization = ''): Promise<StrategyVersion[]> {
  // The backend runs in the environment of its client.
  const prefix = process.env.YUNE_EDITION === 'zwk' ? 'zwkApi' : 'velkoApi'
  const url = `http://127.0.0.1:${sitePort}/${prefix}/yune/api/strategy-versions?limit=100`
  const response = await fetch(url, { headers: { authorization }, signal: AbortSignal.timeout(LIMIT_MS) }).catch(
    () => undefined,
  )
  if (!response?.ok) throw new Refusal('投研服务暂不可用，请稍后重试')
  return ((await response.json()) as { versions: StrategyVersion[] }).versions
}

function workflowOf({ id, strategy_id, strategy_title, version, name, market, code }: StrategyVersion): Workflow {
  const symbols = [...code.matchAll(/\b([A-Z]+)_DOMINANT\b/g)].flatMap(([, product]) => mainContractOf(product) ?? [])
  const unavailable = market === 'future' ? '策略的品种暂不支持实盘' : '股票和 ETF 策略暂不支持期货实盘'
  return {
    id,
    name: strategy_title,
    type: '投研对话',
    description: name,
    revision: 1,
    symbols,
    research: {
      strategyId: strategy_id,
      versionNumber: version,
      unavailableReason: market === 'future' && symbols.length > 0 ? undefined : unavailable,
    },
  }
}

const optionOf = ({ id, name, description, symbols, research }: Workflow) => ({
  strategyVersionId: id,
  strategySource: 'RESEARCH_CHAT',
  displayName: name,
  strategyName: name,
  strategyDesc: description,
  poolTxt: symbols.join('、'),
  ...research,
  version: research?.versionNumber,
  available: !research?.unavailableReason,
})
