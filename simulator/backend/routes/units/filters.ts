/*
 * Holds the path prefix of the unit routes and the tests that decide which activity a query
 * selects. matchesSignal narrows the legs first, and matchesRow then checks each finished row,
 * using inPeriod for its time. All conditions given must hold together.
 */
import { includesText, type PageQuery } from '../../responses'
import { directionOf } from '../../world/positions'
import type { SignalLeg } from '../../world/records'
import { timeText } from '../../world/time'

export const UNIT = '/api/v1/liveTrading/assetUnits/:id'

type Filter = 'symbol' | 'signalIds' | 'directions' | 'nettingHistoryId' | 'keyword' | 'startTime' | 'endTime'
export type ActivityQuery = PageQuery & Partial<Record<Filter | 'category' | 'includeComparisonHistory', string>>
export type ActivityRoute = { Params: { id: string }; Querystring: ActivityQuery }

/**
 * Times are compared as text with both ends included, so the limits must use the same sortable
 * format as `time`. An empty limit leaves that end open.
 */
export const inPeriod = ({ startTime, endTime }: ActivityQuery, time: string) =>
  (!startTime || time >= startTime) && (!endTime || time <= endTime)

/** The keyword is searched in every text of the row as it is sent. */
export const matchesRow = (query: ActivityQuery, row: { symbol: string }, time: number) =>
  includesText([row.symbol], query.symbol) &&
  includesText(Object.values(row), query.keyword) &&
  inPeriod(query, timeText(time))

/**
 * Both filters take comma-separated lists, split without trimming. Ids must match whole, so 12
 * does not select 120, while directions may be sent in lower case.
 */
export const matchesSignal = ({ signalIds, directions }: ActivityQuery, leg: SignalLeg) =>
  (!signalIds || signalIds.split(',').includes(String(leg.signalId))) &&
  (!directions || directions.toUpperCase().split(',').includes(directionOf(leg)))
