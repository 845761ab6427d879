/*
 * Describes the requests for conversations, their runs, queues, questions and context, and for the
 * model settings. Messages and settings share `fittingModel`, which ties the allowed thinking
 * levels to the chosen model, so both accept the same combinations. The smaller shapes at the top
 * are put together into the bodies of the table, and what differs between a new and a repeated
 * message is passed in as extra fields.
 */
import { MODELS } from '../models'
import {
  among,
  anyText,
  depending,
  digits,
  flag,
  having,
  listOf,
  orNull,
  record,
  text,
  uuid,
  whole,
  without,
  type RequestShapes,
  type Shape,
} from './shapes'

/**
 * The kinds of assets that a message can refer to; files and directories are referred to
 * separately, by path.
 */
const ASSET_REFERENCES = [
  'factor',
  'factor_analysis',
  'factor_tuning',
  'factor_version',
  'strategy',
  'strategy_backtest',
  'strategy_tuning',
]

/** Each model has thinking levels of its own, or none. */
const fittingModel = (shape: Shape): Shape =>
  depending(
    shape,
    'model_id',
    Object.fromEntries(
      MODELS.map(({ id, thinking }) => [
        id,
        thinking ? { properties: { thinking_level: among(thinking.levels) } } : without('thinking_level'),
      ]),
    ),
  )

/**
 * A set of fields to spread into a record, not a shape by itself. The ids come from `MODELS`, so a
 * new model is accepted here without a change.
 */
const model = { model_id: among(MODELS.map(({ id }) => id)) }

/**
 * Both lists are optional in a message, but an empty one is refused: with nothing to refer to, the
 * field is left out. At most 20 entries fit in each.
 */
const references = {
  workspace_references: listOf(record({ kind: among(['file', 'directory']), path: text }), {
    minItems: 1,
    maxItems: 20,
  }),
  asset_references: listOf(record({ kind: among(ASSET_REFERENCES), id: text }), { minItems: 1, maxItems: 20 }),
}

/**
 * `thinking_level` is any text at first and is then narrowed by the model: one with levels accepts
 * just its own, one without accepts no such field at all. That is why `kimi-long` with "low" is
 * refused.
 */
const messageWith = (more: Record<string, Shape>): Shape =>
  fittingModel(record({ text, request_id: uuid, ...more, ...model }, { thinking_level: text, ...references }))

/**
 * The first message of a conversation has to name a delivery mode as well, since it shares this
 * shape.
 */
const newMessage = { body: messageWith({ delivery_mode: among(['queue', 'steer']) }) }
/**
 * Resend and retry take no delivery mode, and sending one is refused as an unknown field.
 */
const repeatedMessage = { body: messageWith({}) }
/**
 * The revision lets the change be tied to the state of the context that the client last saw.
 */
const contextChange = { body: record({ request_id: uuid, expected_revision: whole() }) }

/**
 * `custom_text` has to be present and is null when the user wrote nothing. `skipped` is either
 * true or left out, never false. Answers are stored under the id of their question, which is how
 * `UserInputRequest` looks them up.
 */
const answer = record({ selected_option_ids: listOf(text), custom_text: orNull(text) }, { skipped: among([true]) })

/**
 * Some bodies depend on their content. Renaming or pinning needs at least one of the two fields, a
 * fork must say through which turn it goes while a clone must not, and an abort sends null or
 * names the waiting question with its version. The compaction threshold is a whole number from 50
 * to 95, or null to return to the default: 80 passes, 40 does not.
 */
export const conversationRequests: RequestShapes = {
  'GET /sessions': { query: record({ limit: digits }, { cursor: text, q: text }) },
  'POST /sessions/activity': { body: record({ session_ids: listOf(uuid, { minItems: 1 }) }) },
  'POST /sessions/start': newMessage,
  'GET /sessions/:id': {},
  'PATCH /sessions/:id': { body: { ...record({}, { title: text, pinned: flag }), minProperties: 1 } },
  'DELETE /sessions/:id': {},
  'POST /sessions/:id/read': { body: record({ completion_seq: whole(1) }) },
  'GET /sessions/:id/resources': {},
  'GET /sessions/:id/costs': {},
  'GET /sessions/:id/factor-analyses': { query: record({}, { chat_run_id: uuid }) },
  'GET /sessions/:id/strategy-backtests': { query: record({}, { chat_run_id: uuid }) },

  'GET /sessions/:id/turns': { query: record({ limit: digits }, { before: text }) },
  'GET /sessions/:id/turns/:turn/process': {
    query: record({ path_revision: text, limit: digits }, { cursor: text }),
  },
  'POST /sessions/:id/messages': newMessage,
  'POST /sessions/:id/messages/:message/resend': repeatedMessage,
  'POST /sessions/:id/messages/:message/retry': repeatedMessage,
  'PUT /sessions/:id/feedback': { body: record({ run_id: uuid, rating: among(['up', 'down', null]) }) },
  'POST /sessions/:id/operations': {
    body: depending(
      record({ action: among(['clone', 'fork']), request_id: uuid }, { through_turn_id: uuid }),
      'action',
      { clone: without('through_turn_id'), fork: having('through_turn_id') },
    ),
  },

  'GET /sessions/:id/user-inputs': {},
  'POST /sessions/:id/user-inputs/:input/answer': {
    body: record({ version: whole(1), request_id: uuid, answers: { type: 'object', additionalProperties: answer } }),
  },
  'DELETE /sessions/:id/queue/:message': {},
  'POST /sessions/:id/queue/:message/steer': {},
  'POST /sessions/:id/queue/resume': {},
  'POST /sessions/:id/abort': { body: orNull(record({ user_input_id: uuid, version: whole(1) })) },

  'GET /sessions/:id/context': {},
  'POST /sessions/:id/context/ensure': contextChange,
  'POST /sessions/:id/context/restore': contextChange,
  'GET /session-context-jobs/:id': {},

  'GET /runs/:id/events': { query: record({ after: digits }) },
  'GET /runs/:id/images/:image': {},
  'GET /asset-references/search': { query: record({ q: anyText, limit: digits }) },

  'GET /models': {},
  'GET /user/config': {},
  'PUT /user/config': { body: fittingModel(record(model, { thinking_level: text })) },
  'PUT /user/config/compaction': { body: record({ threshold_percent: orNull(whole(50, 95)) }) },
}
