import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { ResearchActivity } from '../activities/research-activities'
import { assetLinkOf, parseAssetLink } from '../markdown/links/asset-link'

/** The titles of the jobs that a turn started, by their asset link. */
export function assetTitlesOf(run: ConversationRun, activities: readonly ResearchActivity[]): Map<string, string> {
  const own = activities.filter(({ chatRunId }) => chatRunId === run.id || run.included_run_ids?.includes(chatRunId))
  const titles = own.map((activity) => [assetLinkOf(activity), activity.title ?? ''] as const)
  return new Map(titles.filter(([link]) => parseAssetLink(link)))
}

/** Markdown links to the jobs that the summary leaves out. */
export const researchLinksText = (titles: ReadonlyMap<string, string>, summary: string): string =>
  [...titles.keys()]
    .filter((link) => !summary.includes(link))
    .map((link) => `[${link.split('/').at(-1)}](${link})`)
    .join('\n\n')
