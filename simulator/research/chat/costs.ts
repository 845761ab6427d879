import { MODELS } from '../models'
import type { AgentRun } from './agent-run'
import type { Conversation } from './conversation'

const COMPUTE_PER_YUAN = 10
const COMPUTE_PER_SEARCH = 0.3
const COMPUTE_PER_FETCH = 0.1

/** What the runs of a conversation cost; the bill of a run is settled when it has ended. */
export function costsOf({ id, pathId, turns }: Conversation) {
  const runs = turns.flatMap((turn) => turn.runs)
  return { session_id: id, current_path_id: pathId, runs: runs.map(billOf) }
}

function billOf({ id, isOver, record }: AgentRun) {
  const pricing = MODELS.find((model) => model.id === record.model_id)?.display_pricing
  const { input, output, cache_read } = pricing ?? { input: '2', output: '8', cache_read: '0.5' }
  const { uncached_input_tokens, cache_read_tokens, output_tokens } = record.usage
  const yuan =
    (uncached_input_tokens * Number(input) + cache_read_tokens * Number(cache_read) + output_tokens * Number(output)) /
    1_000_000
  const used = (tool: string) => record.timeline.filter(({ name }) => name === tool).length
  const [search_count, fetch_count] = [used('yune_web_search'), used('yune_web_fetch')]
  const amounts = {
    model_amount_compute: yuan * COMPUTE_PER_YUAN,
    search_amount_compute: search_count * COMPUTE_PER_SEARCH,
    fetch_amount_compute: fetch_count * COMPUTE_PER_FETCH,
  }
  const total = Object.values(amounts).reduce((sum, amount) => sum + amount)
  const texts = Object.entries({ ...amounts, amount_compute: total, settled_amount_compute: total }).map(
    ([name, amount]) => [name, amount.toFixed(6)],
  )
  return {
    run_id: id,
    root_turn_id: record.root_turn_id,
    inherited_partial: false,
    billing_mode: 'enforced',
    billing_state: isOver ? 'settled' : 'pending',
    billing_complete: isOver,
    ...(isOver && Object.fromEntries(texts)),
    search_count,
    fetch_count,
    rule_source: 'snapshot',
    display_pricing: {
      currency: 'CNY',
      input,
      output,
      cache_read,
      cache_write: input,
      cache_write_billing: 'included',
    },
    cny_to_compute: String(COMPUTE_PER_YUAN),
    usd_to_compute: null,
  }
}
