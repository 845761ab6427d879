/*
 * Wraps the schedule endpoints so that callers get normalized records and one error class.
 * Requests pass through scheduleRequest, which supplies the Chinese messages and converts API
 * errors; readers and small helpers then replace null texts and lists. Writes without a request id
 * go through confirmWrite together with a look-up in the schedule list, so a write whose response
 * was lost can still count as done. That look-up depends on isAsSent, which compares by meaning
 * and not by spelling.
 */
import { ApiError } from '../errors/api-error'
import type {
  ChannelTarget,
  OccurrenceDelivery,
  OccurrencePage,
  Schedule,
  ScheduleInput,
  ScheduleOccurrence,
  ScheduleRunResult,
} from '../records/schedules'
import { invalidResponseError } from '../requests/core'
import { jsonRequest, type RequestOptions } from '../requests/request-variants'
import { confirmWrite, isGone } from './confirm-write'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { anyRecord, reader } from './readers/reader'
import { expectLists, expectRecord, optionalRecord, recordList } from './responses'

export const OCCURRENCE_PAGE_SIZE = 20

const TEXTS = {
  fallback: '定时任务请求失败，请稍后重试。',
  timeoutMessage: '定时任务请求超时，请稍后重试。',
  unreadable: '定时任务响应暂时无法读取，请稍后重试。',
}

class ScheduleApiError extends ApiError {
  constructor(message: string, status: number, payload: unknown) {
    super(message, status, payload)
    this.name = 'ScheduleApiError'
  }
}

/**
 * Matches only errors that came through scheduleRequest; a 409 raised as a plain ApiError by
 * another endpoint gives false.
 */
export const isVersionConflict = (error: unknown): boolean => error instanceof ScheduleApiError && error.status === 409

/**
 * Only failures of the request itself are converted here. The checks on the body, such as
 * expectLists, run on the returned promise outside this try, so their errors keep their class.
 */
async function scheduleRequest(url: string, options: RequestOptions = {}): Promise<unknown> {
  try {
    return await jsonRequest(url, options, TEXTS)
  } catch (error) {
    throw error instanceof ApiError ? new ScheduleApiError(error.message, error.status, error.payload) : error
  }
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
/**
 * Anything but an array gives an empty list, and items that are not strings are dropped: ['a',
 * null] becomes ['a'].
 */
const textList = (value: unknown) => (Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [])

const readSchedule = reader<Schedule>({
  texts: 'title prompt cron timezone',
  scalars: 'id interval_seconds run_at next_run_at',
})

/**
 * Applied to schedules from both list and create, so either source gives strings and a provider
 * list even where the service sent null.
 */
const withTexts = (schedule: Schedule): Schedule => ({
  ...schedule,
  title: text(schedule.title),
  prompt: text(schedule.prompt),
  cron: text(schedule.cron),
  providers: textList(schedule.providers),
})

const readOccurrence = reader<ScheduleOccurrence>({
  texts: 'title reason skip_reason',
  scalars: 'id schedule_id scheduled_at session_id',
  inner: { run: anyRecord },
})

const readDelivery = reader<OccurrenceDelivery>({ scalars: 'run_id session_id' })

/** True when the service holds the schedule as it was sent. The model is left to the service. */
export const isAsSent = (schedule: Schedule, input: Partial<Record<keyof ScheduleInput, unknown>>): boolean =>
  Object.entries(input).every(
    ([name, sent]) =>
      name === 'model_id' || comparable(name, schedule[name as keyof Schedule]) === comparable(name, sent),
  )

/** The service may write the same moment, time zone or list of channels in another way. */
function comparable(name: string, value: unknown): string {
  // Both '2099-01-02T12:30:00+08:00' and '2099-01-02T04:30:00.000Z' parse to the same number. The
  // result is turned into a string because NaN does not equal itself, while two 'NaN' strings
  // match.
  if (name === 'run_at') return String(Date.parse(String(value)))
  if (name === 'timezone') return zoneOf(String(value))
  // Sorting makes the order of providers irrelevant, and toSorted leaves the record's own list
  // untouched. A field that is undefined on one side and null on the other counts as equal.
  return JSON.stringify(name === 'providers' ? textList(value).toSorted() : (value ?? null))
}

/** The platform's name for a zone, which may have several. */
function zoneOf(timeZone: string): string {
  // Intl throws a RangeError for a zone it does not know. The text itself is then compared, so an
  // unknown zone matches only the same spelling.
  try {
    return new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone
  } catch {
    return timeZone
  }
}

/**
 * Fetches the whole list on each call. A failing list request rejects here, which differs from
 * undefined, the result when nothing matches.
 */
async function findSchedule(isWanted: (schedule: Schedule) => boolean): Promise<Schedule | undefined> {
  const { schedules } = await schedulesApi.list()
  return schedules.find(isWanted)
}

/** Changes made without a request id: a repetition would conflict with the first attempt if that was carried out. */
const change = (id: string, request: RequestOptions, isDone: (schedule: Schedule) => boolean) =>
  confirmWrite<unknown>(scheduleRequest(path`/schedules/${id}`, request), () =>
    findSchedule((schedule) => schedule.id === id && isDone(schedule)),
  )

export const schedulesApi = {
  channels: (signal?: AbortSignal) =>
    expectLists<{ channels: ChannelTarget[] }>(scheduleRequest('/channel-targets', { signal }), {
      channels: reader<ChannelTarget>({ texts: 'reason' }),
    }),

  async list(signal?: AbortSignal): Promise<{ schedules: Schedule[] }> {
    const body = await expectLists<{ schedules: Schedule[] }>(scheduleRequest('/schedules', { signal }), {
      schedules: readSchedule,
    })
    return { schedules: body.schedules.map(withTexts) }
  },

  async preview(input: ScheduleInput, signal?: AbortSignal): Promise<{ times: string[] }> {
    const request = scheduleRequest('/schedules/preview', { ...post(input), signal })
    // A reply without a usable `times` list gives an empty list, not an error.
    return { times: textList((await expectRecord<{ times?: unknown }>(request)).times) }
  },

  /** Undefined when it has been deleted. */
  find: (id: string) => findSchedule((schedule) => schedule.id === id),

  /** The service may respond with the schedule. */
  async create(input: ScheduleInput & { client_request_id: string }): Promise<Schedule | undefined> {
    const schedule = await optionalRecord(scheduleRequest('/schedules', post(input)), readSchedule)
    // A reply without an id is no usable schedule and gives undefined; `created` can then look it
    // up from the input.
    return schedule?.id ? withTexts(schedule) : undefined
  },

  /** The schedule that was created from this input. */
  async created(input: ScheduleInput): Promise<Schedule> {
    // The first match wins if several schedules equal the input. Pass the input without
    // client_request_id, since isAsSent compares each key it is given except model_id.
    const schedule = await findSchedule((listed) => isAsSent(listed, input))
    if (!schedule) throw invalidResponseError()
    return schedule
  },

  // The version goes into the body only. The check gets the plain input, because comparing
  // expected_version with a listed schedule would make a completed update look undone.
  update: (id: string, input: ScheduleInput, version?: number) =>
    change(id, put({ ...input, expected_version: version }), (schedule) => isAsSent(schedule, input)),

  // Only the enabled flag decides whether a lost response still counts as success; other
  // differences in the schedule do not matter.
  setEnabled: (id: string, enabled: boolean, version?: number) =>
    change(id, patch({ enabled, expected_version: version }), (schedule) => schedule.enabled === enabled),

  /** Succeeds also when the schedule is gone already. */
  async remove(id: string): Promise<void> {
    // Turns the look-up around: a schedule that is still listed gives undefined, meaning not
    // confirmed, and an absent one gives true.
    const isRemoved = async () => ((await findSchedule((schedule) => schedule.id === id)) ? undefined : true)
    // The catch comes after confirmWrite, so it also covers the case where the service answers
    // that the schedule does not exist. Other errors are passed on.
    await confirmWrite<unknown>(scheduleRequest(path`/schedules/${id}`, DELETE), isRemoved).catch((error: unknown) => {
      if (!isGone(error)) throw error
    })
  },

  async runNow(id: string, requestId: string): Promise<ScheduleRunResult> {
    const request = scheduleRequest(path`/schedules/${id}/runs`, post({ request_id: requestId }))
    // An empty reply, such as a 204, becomes an empty object, so callers can read its fields
    // without a check.
    return (await optionalRecord<ScheduleRunResult>(request)) ?? {}
  },

  async occurrences(
    { schedule_id, limit = OCCURRENCE_PAGE_SIZE, cursor }: { schedule_id?: string; limit?: number; cursor?: string },
    signal?: AbortSignal,
  ): Promise<OccurrencePage> {
    const request = scheduleRequest(`/schedule-occurrences${query({ schedule_id, limit, cursor })}`, { signal })
    const page = await expectLists<OccurrencePage>(request, { occurrences: readOccurrence })
    // expectLists covers the outer list only, so the deliveries nested in each occurrence need
    // their own pass; null deliveries become an empty list.
    const occurrences = page.occurrences.map((occurrence) => ({
      ...occurrence,
      deliveries: recordList(occurrence.deliveries, readDelivery),
    }))
    // Spreading the page first keeps its other fields, while the cleaned occurrences replace the
    // raw ones.
    return { ...page, occurrences }
  },

  retryDelivery: (occurrenceId: string, provider: string) =>
    scheduleRequest(path`/schedule-occurrences/${occurrenceId}/deliveries/${provider}/retry`, post({})),
}
