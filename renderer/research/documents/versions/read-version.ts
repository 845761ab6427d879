import type { AssetVersion, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { assetApiFor } from '../shared/asset-api'
import { ownerIdOf } from '../shared/asset-kinds'

/** A version to show, with what is already known of it for the heading. */
export interface VersionTarget {
  kind: ResearchAssetKind
  id: string
  /** The factor or strategy that it must belong to. */
  ownerId?: string
  ownerTitle?: string
  version?: number
  name?: string
}

/** Rejects a response that is not the version asked for. */
export async function readVersion(kind: ResearchAssetKind, id: string, ownerId?: string): Promise<AssetVersion> {
  const version = await assetApiFor(kind).version(id)
  const owner = ownerIdOf(version, kind)
  if (version.id !== id) throw new Error('返回的版本与请求版本不一致。')
  if (!owner) throw new Error('返回的版本缺少所属对象信息。')
  if (ownerId && owner !== ownerId) throw new Error('此版本不属于当前对象。')
  return version
}
