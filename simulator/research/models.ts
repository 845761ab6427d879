/** One model for each way in which a price list can be written. */
export const MODELS = [
  {
    id: 'research-standard',
    name: 'Yune Pro',
    context_window: 128_000,
    max_output_tokens: 32_000,
    output_limit_kind: 'max_output',
    input_modalities: ['text'],
    thinking: { levels: ['off', 'low', 'medium', 'high'], default: 'medium' },
    display_pricing: {
      input: '2',
      output: '8',
      cache_read: '0.5',
      cache_write: '2',
      cache_write_billing: 'included',
      time_of_use: {
        timezone: 'Asia/Shanghai',
        basis: 'request_completed',
        peak_weekdays: [1, 2, 3, 4, 5],
        peak_windows: [{ start: '08:30', end: '24:00' }],
        peak: { input: '2', output: '8', cache_read: '0.5' },
        off_peak: { input: '1', output: '4', cache_read: '0.25' },
      },
    },
    display_price_to_compute: '10',
  },
  {
    id: 'research-vision',
    name: 'Yune Vision',
    context_window: 256_000,
    max_output_tokens: 64_000,
    output_limit_kind: 'context_budget',
    input_modalities: ['text', 'image'],
    thinking: { levels: ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'], default: 'low' },
    display_pricing: {
      input: '3.5',
      output: '14',
      cache_read: '0.7',
      cache_write: '4.4',
      cache_write_1h: '7',
      cache_write_ttl: '30m',
      long_context: {
        input_threshold: 128_000,
        threshold_inclusive: false,
        input_multiplier: '2',
        output_multiplier: '1.5',
      },
    },
    display_price_to_compute: '10',
  },
  {
    id: 'kimi-long',
    name: 'Kimi Long',
    context_window: 1_000_000,
    max_output_tokens: 32_000,
    output_limit_kind: 'max_output',
    input_modalities: ['text'],
  },
]

/**
 * The first entry is the default, so reordering the list changes it, along with both fallbacks
 * below.
 */
export const DEFAULT_MODEL_ID = MODELS[0].id
export const CREDITS_PER_CURRENCY_UNIT = 10

/**
 * An unknown id falls back to the first model instead of failing, so its context window is
 * reported as 128,000.
 */
const modelOf = (id: string) => MODELS.find((model) => model.id === id) ?? MODELS[0]

export const contextWindowOf = (modelId: string): number => modelOf(modelId).context_window

/** Whether the model thinks aloud at this level, or at its default one. */
export function isThinking(modelId: string, level?: string | null): boolean {
  const { thinking } = modelOf(modelId)
  // A missing or null level takes the model's default: research-vision without a level uses "low"
  // and counts as thinking. A model with no thinking entry never does, whatever the level. The
  // level is not checked against the model's own list.
  return thinking !== undefined && (level ?? thinking.default) !== 'off'
}

/** Base prices per million tokens. A model that shows no prices is billed like the default one. */
export function pricingOf(modelId: string) {
  // Two defaults work together: the empty object covers an unknown id, the destructuring default a
  // known model without prices. kimi-long therefore gets input "2" and output "8". The first model
  // must keep its display_pricing for this to hold.
  const { display_pricing = MODELS[0].display_pricing! } = MODELS.find(({ id }) => id === modelId) ?? {}
  // Leaves out time-of-use, long-context and one-hour cache rates. The prices stay decimal
  // strings, so callers must convert them before calculating.
  const { input, output, cache_read, cache_write } = display_pricing
  return { input, output, cache_read, cache_write }
}
