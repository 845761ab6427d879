/*
 * Defines the readers for accounts, models, sessions and what a session contains: turns, messages,
 * agent runs, questions, resources and costs. Shared readers for references and steps are built
 * first and then used inside larger ones, up to the turn and the snapshot. Several inner records
 * pass through `anyRecord`, which checks only that they are records, so code that uses their
 * fields has to check those itself.
 */
import type { RunSource, TimelineBlock } from '../../records/conversation-run'
import type { SessionCosts } from '../../records/costs'
import type { PromptCard } from '../../records/prompt-card'
import type { ResourceTask, SessionResources } from '../../records/resources'
import type {
  ContextJob,
  ConversationMessage,
  ConversationTurn,
  QueuedMessage,
  ResearchSession,
  SessionContext,
  SessionSnapshot,
  Submission,
  TurnProcessPage,
  UserInputQuestion,
  UserInputRequest,
} from '../../records/sessions'
import type { ModelInfo, ResearchUser } from '../../records/user'
import { anyRecord, listOfRecords, reader } from './reader'

/**
 * A username sent as the number 7 becomes '7', while a numeric id stays a number.
 */
export const readAccount = reader<{ user: ResearchUser }>({
  inner: { user: reader({ texts: 'username', scalars: 'id' }) },
})

/**
 * Of the pricing, only the time zone is checked; the other values pass through as sent.
 */
export const readModel = reader<ModelInfo>({
  texts: 'name',
  scalars: 'id',
  inner: { thinking: anyRecord, display_pricing: reader({ inner: { time_of_use: reader({ texts: 'timezone' }) } }) },
})

export const readPromptCard = reader<PromptCard>({ texts: 'title description prompt', scalars: 'id' })

/**
 * A null `active_run_id` stays null and is not removed, so null and absent can both occur.
 */
export const readSession = reader<ResearchSession>({
  texts: 'title',
  scalars: 'id active_run_id current_path_id updated_at',
  inner: { activity: anyRecord },
})

/**
 * Keeps the references with all their fields and drops entries that are not records.
 */
const references = listOfRecords(anyRecord)

/**
 * Here `text` is only displayed text to the reader, so a number is converted. In `readMessage` the
 * `content` is a source, and a number there is removed.
 */
export const readQueuedMessage = reader<QueuedMessage>({
  texts: 'text',
  scalars: 'id model_id created_at',
  inner: { workspace_references: references, asset_references: references },
})

const readMessage = reader<ConversationMessage>({
  sources: 'content',
  scalars: 'id run_id created_at',
  inner: { workspace_references: references, asset_references: references },
})

/**
 * One reader for all kinds of steps, so it names fields that a given step may not have. `content`
 * must be text already; `detail` and `image` only have to be records.
 */
const steps = listOfRecords(
  reader<TimelineBlock>({
    texts: 'name reason stop_reason',
    sources: 'content',
    scalars: `id message_id content_index tool_call_id operation_id image_run_id duration_ms started_at finished_at
      execution_started_at execution_finished_at`,
    inner: { detail: anyRecord, image: anyRecord },
  }),
)

/**
 * The steps may come as `process` or `timeline`, and both are read alike. Neither is filled in
 * when absent.
 */
const readAgentRun = reader<RunSource>({
  texts: 'notice',
  scalars: `id root_turn_id created_at finished_at duration_ms model_id final_message_id target_session_id
    process_count`,
  inner: { usage: anyRecord, context: anyRecord, process: steps, timeline: steps },
})

/**
 * A turn's lists are cleaned entry by entry: a null message is dropped, while a message with a
 * mistyped field stays without that field.
 */
export const readTurn = reader<ConversationTurn>({
  scalars: 'id',
  inner: {
    messages: listOfRecords(readMessage),
    runs: listOfRecords(readAgentRun),
    feedback: listOfRecords(anyRecord),
  },
})

/**
 * Reads the steps exactly as `readAgentRun` does, so a segment's steps have the same form as those
 * in a run.
 */
export const readSegment = reader<TurnProcessPage['segments'][number]>({
  scalars: 'run_id',
  inner: { process: steps, timeline: steps },
})

export const readContextJob = reader<ContextJob>({ texts: 'reason', scalars: 'id' })

/**
 * Only the ids of the messages are checked; their other fields come through as sent.
 */
export const readContext = reader<SessionContext>({
  texts: 'reason',
  inner: { job: readContextJob, messages: listOfRecords(reader({ scalars: 'id' })) },
})

/**
 * Options that are not records are dropped, so the list can be shorter than the one sent.
 */
const readQuestion = reader<UserInputQuestion>({
  texts: 'header question',
  scalars: 'id',
  inner: { options: listOfRecords(reader({ texts: 'label description', scalars: 'id' })) },
})

/**
 * `version` may be a number or text and is not converted.
 */
export const readUserInput = reader<UserInputRequest>({
  scalars: 'id session_id path_id run_id root_turn_id version',
  inner: { questions: listOfRecords(readQuestion) },
})

/**
 * A resource whose `content` is not text stays in the list without it.
 */
export const readResource = reader<SessionResources['resources'][number]>({
  texts: 'title language',
  sources: 'content',
  scalars: 'id workspace_id source_session_id source_run_id',
})

export const readResourceTask = reader<ResourceTask>({
  scalars: 'run_id task_run_id',
  inner: { files: listOfRecords(reader({ texts: 'title' })) },
})

/**
 * The pricing only has to be a record; its amounts are not checked.
 */
export const readBill = reader<SessionCosts['runs'][number]>({
  scalars: 'run_id root_turn_id search_count fetch_count',
  inner: { display_pricing: anyRecord },
})

/**
 * The session is checked field by field, the submission only for being a record.
 */
export const readStarted = reader<{ session: ResearchSession; submission?: Submission }>({
  inner: { session: readSession, submission: anyRecord },
})

/**
 * `queue` and `user_inputs` are only checked to be records, so the lists inside them still need
 * reading. A null `active_run` stays null.
 */
export const readSnapshot = reader<SessionSnapshot>({
  inner: {
    session: readSession,
    context: readContext,
    active_run: readAgentRun,
    queue: anyRecord,
    user_inputs: anyRecord,
  },
})
