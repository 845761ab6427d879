/*
 * Works out a model's vendor and its sorting position from nothing but its id and name. The two
 * are joined, lower-cased and searched for known substrings, and the vendor found is then looked
 * up by name in a fixed order.
 */
import type { ModelInfo } from '@/renderer/research/foundation/records/user'

export interface ModelVendor {
  company: string
  name: string
  icon?: string
  darkIcon?: string
  iconPresentation?: 'theme-pair' | 'foreground-mask'
}

const icon = (name: string) => `/model-icons/${name}.svg`

/** The first entry with a matching term wins. */
const MODEL_VENDORS: readonly (ModelVendor & { terms: readonly string[] })[] = [
  { company: '字节跳动', name: '豆包', icon: icon('bytedance'), terms: ['doubao', '豆包'] },
  { company: 'DeepSeek', name: 'DeepSeek', icon: icon('deepseek'), terms: ['deepseek'] },
  { company: '智谱 AI', name: 'GLM', icon: icon('zhipu'), terms: ['zhipu', 'glm', 'chatglm', '智谱'] },
  {
    company: '月之暗面',
    name: 'Kimi',
    icon: icon('kimi'),
    darkIcon: icon('kimi-dark'),
    iconPresentation: 'theme-pair',
    terms: ['kimi', 'moonshot', '月之暗面'],
  },
  { company: '阿里巴巴', name: '通义千问', icon: icon('qwen'), terms: ['qwen', '通义', '千问'] },
  { company: 'Anthropic', name: 'Claude', icon: icon('claude'), terms: ['claude', 'anthropic'] },
  {
    company: 'OpenAI',
    name: 'GPT',
    icon: icon('openai'),
    iconPresentation: 'foreground-mask',
    terms: ['openai', 'gpt'],
  },
  { company: 'xAI', name: 'Grok', icon: icon('grok'), iconPresentation: 'foreground-mask', terms: ['grok', 'xai'] },
]

/**
 * Entries must equal the "name" of a vendor above, not its company. A vendor left out, such as
 * Grok, sorts with the unknown ones.
 */
const VENDOR_ORDER = ['Claude', 'GPT', 'DeepSeek', '通义千问', 'Kimi', 'GLM', '豆包']

type NamedModel = Pick<ModelInfo, 'id' | 'name'>

export function modelVendor({ id, name }: NamedModel): ModelVendor {
  // Terms must be written in lower case to match. An id such as "gpt-claude" yields Claude, which
  // stands earlier in the table.
  const text = `${id} ${name}`.toLowerCase()
  // An unrecognised model uses its own name as the vendor name and has no icon.
  return MODEL_VENDORS.find(({ terms }) => terms.some((term) => text.includes(term))) ?? { company: '未知厂商', name }
}

export function vendorRank(model: NamedModel): number {
  const rank = VENDOR_ORDER.indexOf(modelVendor(model).name)
  // Listed vendors rank 0 to 6, so everything else gets 7 and comes last.
  return rank < 0 ? VENDOR_ORDER.length : rank
}
