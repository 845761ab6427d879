/*
 * Divides the image blocks of a run into those shown with the answer, those left to the process
 * view and those the agent read. Read images are taken out first; the others become outputs,
 * grouped by the call that made them. Outputs for a workspace file then compete by path, and the
 * latest call with a stored image wins. The run itself is not changed: the result holds its blocks
 * in new arrays.
 */
import type { ConversationRun, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { isStoredImage } from './tool-images'
import { workspaceRelativePath } from '../workspace-path'

export interface ImageProjection {
  /** Shown with the answer. */
  previewBlocks: TimelineBlock[]
  /** Images replaced by a later call, and markers of images that came from a file. */
  processImageBlocks: TimelineBlock[]
  /** Images that the agent looked at. */
  readImageBlocks: TimelineBlock[]
}

interface Output {
  block: TimelineBlock
  /**
   * The index among the outputs, counted after the read images are taken out.
   */
  place: number
  /** The call that made the image. */
  group: string
  /**
   * Unset if the image has no workspace path. Such an image is always a preview, as no later call
   * can replace it.
   */
  path?: string
}

interface Group {
  id: string
  /**
   * The highest sequence number among the stored images that the call made for one file.
   */
  seq: number
  place: number
}

export function projectRunImages(run: ConversationRun): ImageProjection {
  const images = run.timeline.filter(({ kind }) => kind === 'image')
  if (images.length === 0) return { previewBlocks: [], processImageBlocks: [], readImageBlocks: [] }
  const isRead = readCallsOf(run)
  const outputs = images
    .filter((block) => !isRead(block))
    .map((block, place): Output => {
      // An image without a call id forms a group by itself. The run id is part of the key so that
      // equal call ids from different runs stay apart.
      const group = JSON.stringify([producerOf(block, run), block.tool_call_id ?? block.id])
      return { block, place, group, path: workspaceRelativePath(block.image_source_path) }
    })
  return { ...splitOutputs(outputs), readImageBlocks: images.filter(isRead) }
}

const producerOf = (block: TimelineBlock, run: ConversationRun) => block.image_run_id ?? run.id

function readCallsOf(run: ConversationRun): (block: TimelineBlock) => boolean {
  const key = (runId: string, callId: string) => JSON.stringify([runId, callId])
  // Read calls come from two sources, the recorded attempts and the "read" tool blocks of the
  // timeline.
  const calls = new Set(run.image_read_attempts.map(({ run_id, tool_call_id }) => key(run_id, tool_call_id)))
  for (const { kind, name, id, tool_call_id: callId } of run.timeline) {
    if (kind !== 'tool' || name !== 'read' || !callId) continue
    // A tool block of an included run carries that run's id in front: "r1:tool:…" belongs to r1 if
    // r1 is included. Without such a match the call is credited to the run itself.
    const physical = run.included_run_ids?.find((runId) => id.startsWith(`${runId}:tool:`))
    calls.add(key(physical ?? run.id, callId))
  }
  return (block) => {
    // A tool name settles the matter alone. The call ids and the source path are consulted only
    // for images without one.
    if (block.name) return block.name === 'read'
    const isKnownCall = block.tool_call_id !== undefined && calls.has(key(producerOf(block, run), block.tool_call_id))
    return isKnownCall || workspaceRelativePath(block.image_source_path) !== undefined
  }
}

/** Of several calls that wrote the same file, only the latest shows its images, where the file first appeared. */
function splitOutputs(outputs: readonly Output[]): Pick<ImageProjection, 'previewBlocks' | 'processImageBlocks'> {
  const groupPlaces = new Map<string, number>()
  const filePlaces = new Map<string, number>()
  for (const { group, path, place } of outputs) {
    if (!groupPlaces.has(group)) groupPlaces.set(group, place)
    if (path && !filePlaces.has(path)) filePlaces.set(path, place)
  }
  const latest = latestGroups(outputs, groupPlaces)
  // An image with a path needs both a stored image and the latest call. Otherwise it goes to the
  // process images.
  const isPreview = ({ block, group, path }: Output) =>
    path === undefined || (isStoredImage(block.image) && latest.get(path)?.id === group)
  // If a call writes a.png at place 0, another makes x.png at 1 and a third rewrites a.png at 2,
  // the new a.png takes place 0 and stays ahead of x.png.
  const placeOf = ({ path, place }: Output) => (path === undefined ? place : (filePlaces.get(path) ?? place))
  const previews = outputs.filter(isPreview)
  // The sort is stable, so images that one call made for the same file keep their timeline order.
  previews.sort((a, b) => placeOf(a) - placeOf(b) || groupPlaces.get(a.group)! - groupPlaces.get(b.group)!)
  return {
    previewBlocks: previews.map(({ block }) => block),
    processImageBlocks: outputs.filter((output) => !isPreview(output)).map(({ block }) => block),
  }
}

function latestGroups(outputs: readonly Output[], places: ReadonlyMap<string, number>): Map<string, Group> {
  const groupsOfFile = new Map<string, Map<string, Group>>()
  for (const { block, group: id, path } of outputs) {
    // A marker without a stored image must not displace an earlier image that can be shown. A file
    // with no stored image at all gets no entry in the result.
    if (!path || !isStoredImage(block.image)) continue
    const groups = groupsOfFile.get(path) ?? new Map<string, Group>()
    groupsOfFile.set(path, groups)
    groups.set(id, { id, seq: Math.max(block.seq, groups.get(id)?.seq ?? block.seq), place: places.get(id)! })
  }
  // With equal sequence numbers, the call that first appeared later wins.
  const isLater = (a: Group, b: Group) => a.seq > b.seq || (a.seq === b.seq && a.place > b.place)
  // The reduce needs no initial value, because a file is entered together with its first group.
  return new Map(
    [...groupsOfFile].map(([path, groups]) => [path, [...groups.values()].reduce((a, b) => (isLater(b, a) ? b : a))]),
  )
}
