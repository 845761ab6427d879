/*
 * Builds a list of uniform stock factors whose ids and titles differ only by their index, counted
 * from zero.
 */
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'

export const sampleFactors = (count: number): ResearchAsset[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `f${index}`,
    title: `样本 ${index}`,
    market: 'stock',
    source_revision: 1,
    config_revision: 1,
    analysis_count: 3,
    version_count: 2,
    latest_successful_run: { performance_preview: { curve: [1, 3, 2, 5].map((v) => ({ v })) } },
  }))
