/*
 * Estimates the tokens, cost and message counts that a model would report, from nothing but the
 * length of the texts. User messages and tool outputs enlarge the context, and each response then
 * bills that context, split into a part read before and a new part. Calls must come in the order
 * of the conversation, since every response depends on the context left by the earlier calls.
 */
import { randomUUID } from 'node:crypto'
import { contextWindowOf } from '../../models'
import type { ModelUsage, RuntimeStats } from './run-events'

const PROMPT_TOKENS = 6200
const USD_PER_TOKEN = { input: 2.8e-7, cacheRead: 7e-8, output: 1.1e-6 }

const tokensOf = (text: string) => Math.ceil(text.length * 0.7)

/** Message and token counts of the agent's runtime, over all runs of a conversation. */
export class RuntimeSession {
  private readonly id = randomUUID()
  /** Tokens that the model has read before; they are billed at the cache price. */
  private cached = 0
  private cost = 0
  private readonly counts = { userMessages: 0, assistantMessages: 0, toolCalls: 0, toolResults: 0 }
  private readonly tokens = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }

  /** A copied conversation takes its context along. */
  constructor(private context = PROMPT_TOKENS) {}

  addUserMessage(text: string): void {
    this.counts.userMessages++
    this.context += tokensOf(text)
  }

  respond(text: string): ModelUsage {
    // With a context of 6207 and nothing cached, input is 6207. If the reply has 14 tokens, the
    // next response reads 6207 from the cache and has 14 new ones, plus whatever was added since.
    const usage = { input: this.context - this.cached, output: tokensOf(text), cacheRead: this.cached, cacheWrite: 0 }
    // Must come before the reply is added to the context, so that the reply counts as new input
    // next time.
    this.cached = this.context
    this.context += usage.output
    this.counts.assistantMessages++
    // cacheWrite is left out because it stays 0 and has no price.
    for (const kind of ['input', 'output', 'cacheRead'] as const) {
      this.tokens[kind] += usage[kind]
      this.cost += usage[kind] * USD_PER_TOKEN[kind]
    }
    return { ...usage, totalTokens: usage.input + usage.output + usage.cacheRead }
  }

  useTool(output: string): void {
    this.counts.toolCalls++
    this.counts.toolResults++
    this.context += tokensOf(output)
  }

  compact(): void {
    // The fixed prompt is kept whole and only the rest shrinks to a fifth: 11,200 becomes 6200 +
    // 1000 = 7200.
    this.context = PROMPT_TOKENS + Math.round((this.context - PROMPT_TOKENS) / 5)
    // The shortened context has not been read yet. Keeping the old count could also make the next
    // input negative.
    this.cached = 0
  }

  stats(modelId: string): RuntimeStats {
    const { context: tokens, counts, cost } = this
    const contextWindow = contextWindowOf(modelId)
    const total = Object.values(this.tokens).reduce((sum, count) => sum + count)
    return {
      sessionId: this.id,
      ...counts,
      totalMessages: counts.userMessages + counts.assistantMessages + counts.toolResults,
      tokens: { ...this.tokens, total },
      cost,
      contextUsage: { tokens, contextWindow, percent: (tokens / contextWindow) * 100 },
    }
  }
}
