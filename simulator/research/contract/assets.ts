/*
 * Describes the requests for factors and strategies, with their runs, versions and tunings. Both
 * kinds follow the same pattern of routes, so one function builds the table for either, taking the
 * names in the paths from `NAMES` and switching the few differing fields on `isFactor`.
 * `assetRequests` spreads both tables and adds the routes that exist for one kind only or are
 * public. A route added for documents in general belongs in the function, since it then holds for
 * both kinds.
 */
import { NAMES, type AssetKind } from '../assets/asset'
import { SECTIONS } from '../runs/backtest-results'
import { among, anyText, digits, EMPTY, orNull, record, text, uuid, whole, type RequestShapes } from './shapes'

/**
 * Sent with actions that build on the present state of a document: the client names the source and
 * the configuration it has seen, both counted from 1.
 */
const revisions = { request_id: uuid, expected_source_revision: whole(1), expected_config_revision: whole(1) }
const factorBinding = record({ factor_id: text, factor_version_id: text })
/**
 * The only value accepted is "true"; a client that does not want deleted documents leaves the
 * parameter out rather than sending "false".
 */
const deletedToo = { query: record({}, { include_deleted: among(['true']) }) }
/**
 * The parts of a backtest result that can be read page by page; the public route below accepts
 * `klines` in addition.
 */
const field = among([...SECTIONS, 'account_summary'])

/** What both kinds of documents, their runs, versions and tunings have in common. */
function documentRequests(kind: AssetKind, markets: readonly string[]): RequestShapes {
  // These become parts of the paths, as `kind` does: `/${kind}-tunings/:id` turns into
  // `/factor-tunings/:id` and `/strategy-tunings/:id`. A changed name therefore changes the
  // contract, and the registered routes must change with it.
  const { assets, runs, runCollection } = NAMES[kind]
  const isFactor = kind === 'factor'
  const market = among(markets)
  // All of these are optional where they are used, in the query of the list. `include_counts` can
  // only switch the counts off, so "true" is refused.
  const page = { limit: digits, cursor: text, market, q: text, include_counts: among(['false']) }
  // Only factors can be read after deletion; for a strategy the parameter is an unknown field and
  // refused.
  const read = isFactor ? deletedToo : {}
  // A strategy's actions send an empty record, a factor's send nothing.
  const action = isFactor ? {} : { body: EMPTY }
  // A document is created with empty code, yet the field has to be there. The code itself follows
  // with the `PUT` for the source, which names the revision it is based on.
  const created = { title: text, description: anyText, market, code: among(['']), request_id: uuid }
  // The protocol has to be named in each request for events. The cursor is optional, so a client
  // that has none yet can still begin.
  const events = { query: record({ protocol: among(['2']) }, { cursor: text }) }
  return {
    [`GET /${assets}`]: { query: record({}, isFactor ? { ...page, bindable_only: among(['true']) } : page) },
    [`POST /${assets}`]: {
      body: record(isFactor ? { ...created, code_type: among(['python', 'formula']) } : created),
    },
    [`GET /${assets}/:id`]: read,
    [`GET /${assets}/:id/source`]: read,
    [`PUT /${assets}/:id/source`]: {
      body: record({ request_id: uuid, base_source_revision: whole(1), code: anyText }),
    },
    [`PATCH /${assets}/:id`]: {
      body: record({
        base_config_revision: whole(1),
        title: text,
        description: anyText,
        parameters_draft: { type: 'object' },
        ...(!isFactor && { factor_binding: orNull(factorBinding) }),
      }),
    },
    [`DELETE /${assets}/:id`]: {},
    [`POST /${assets}/validate`]: { body: record({ [`${kind}_id`]: text, expected_source_revision: whole(1) }) },

    [`GET /${assets}/:id/${runs}`]: read,
    [`POST /${assets}/:id/${runs}`]: { body: record(revisions) },
    [`POST /${assets}/:id/${runs}/:run/restore`]: { body: record(revisions) },
    [`GET /${runCollection}/:id`]: {},
    [`GET /${runCollection}/:id/events`]: events,
    [`POST /${runCollection}/:id/cancel`]: action,
    [`POST /${runCollection}/:id/share`]: { body: EMPTY },
    [`DELETE /${runCollection}/:id/share`]: {},

    [`GET /${assets}/:id/versions`]: {},
    [`POST /${assets}/:id/versions`]: {
      body: record({ run_id: text, name: text, description: anyText, request_id: uuid }),
    },
    [`POST /${assets}/:id/versions/:version/restore`]: { body: record(revisions) },
    [`GET /${kind}-versions/:id`]: {},

    [`GET /${assets}/:id/tunings`]: {},
    [`GET /${kind}-tunings/:id`]: {},
    [`GET /${kind}-tunings/:id/events`]: events,
    [`POST /${kind}-tunings/:id/cancel`]: action,
    [`POST /${kind}-tunings/:id/rerun`]: { body: record({ request_id: uuid }) },
    [`POST /${kind}-tunings/:id/apply`]: {
      body: record({ ...revisions, [isFactor ? 'trial_id' : 'candidate_id']: text }),
    },
  }
}

/**
 * The two tables do not overwrite each other, because each path contains the name of its kind.
 * Keys written out below them would win over an equal key from a table, so they must stay
 * distinct: `GET /strategy-versions` is the list, while the table has only `GET
 * /strategy-versions/:id`.
 */
export const assetRequests = (markets: readonly string[]): RequestShapes => ({
  ...documentRequests('factor', markets),
  ...documentRequests('strategy', markets),
  'GET /factor-versions': {
    query: record({ market: among(markets), limit: digits }, { q: text, factor_id: text, cursor: text }),
  },
  // The trading backend reads these, to offer them as live strategies.
  'GET /strategy-versions': { query: record({ limit: digits }) },
  'GET /strategy-backtests/:id/result': {
    query: record({ field, offset: digits, limit: digits }, { q: text, symbol: text }),
  },
  'GET /strategy-backtests/:id/chart': { query: record({ max_points: digits }, { from: text, to: text }) },
  'GET /strategy-backtests/:id/symbol-klines': { query: record({ symbol: text }) },
  'GET /public/factor-analyses/:token': {},
  'GET /public/strategy-backtests/:token': {
    query: record(
      {},
      {
        field: among([...SECTIONS, 'account_summary', 'klines']),
        offset: digits,
        limit: digits,
        q: text,
        symbol: text,
      },
    ),
  },
})
