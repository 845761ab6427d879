/*
 * Finds the assets and runs that a request may use, for routes that serve one kind of asset. Each
 * lookup starts from the calling user and checks the kind, so an id of another user or another
 * kind is refused in the same way as an unknown one. The helpers read parameters and bodies, and
 * checkRevisions guards changes against outdated copies.
 */
import type { FastifyRequest } from 'fastify'
import { conflict, missing, Refusal } from '../refusal'
import type { ResearchContext } from '../editions'
import type { Query } from '../market/routes'
import type { Value } from '../runs/live-run'
import type { Run } from '../runs/run'
import { NAMES, type Asset, type AssetKind } from './asset'
import { labOf, type Lab } from './lab'

export const paramsOf = (request: FastifyRequest) => request.params as Record<string, string>
/**
 * A request without a body reads as an empty object, so callers can destructure it; each field may
 * still be undefined.
 */
export const bodyOf = <Body = Value>(request: FastifyRequest) => (request.body ?? {}) as Partial<Body>
export const invalid = (code = 'validation_error') => new Refusal(422, code)

/**
 * Both revisions must match. One that is left out is undefined and counts as a conflict.
 */
export function checkRevisions(asset: Asset, request: FastifyRequest): void {
  const { expected_source_revision: source, expected_config_revision: config } = bodyOf(request)
  if (source !== asset.source_revision || config !== asset.config_revision) throw conflict('version_conflict')
}

/** How the routes of one kind reach what their caller owns. */
export class Access {
  readonly lab: Lab

  constructor(
    private readonly context: ResearchContext,
    readonly kind: AssetKind,
  ) {
    this.lab = labOf(context)
  }

  userId(request: FastifyRequest): number {
    return this.context.userOf(request).id
  }

  asset(request: FastifyRequest, id = paramsOf(request).id): Asset {
    const asset = this.lab.assetsOf(this.userId(request)).find((own) => own.id === id && own.kind === this.kind)
    // Deleted assets stay in the lab and are found only when the query asks for them.
    const deletedToo = (request.query as Query).include_deleted === 'true'
    if (!asset || (asset.deleted_at && !deletedToo)) throw missing(`${this.kind}_not_found`)
    return asset
  }

  run(request: FastifyRequest, id = paramsOf(request).id, owner?: Asset): Run {
    const run = this.lab.findRun(this.userId(request), id)
    // A run that was not found has no kind and fails the first test. With an owner given, a run of
    // another asset is refused as well.
    if (run?.asset.kind !== this.kind || (owner && run.asset !== owner)) throw missing(NAMES[this.kind].missingRun)
    return run
  }
}
