/*
 * Checks the conversion between wall times and instants, the display of times and offsets, the
 * zone options and typed clock times. The zones are picked for their edge cases: offsets with
 * quarter hours, times that summer time skips or repeats, and "Mars/Base", which is no zone at
 * all. Fixed dates keep the expected offsets independent of the day the tests run.
 */
import { expect, test } from 'vitest'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { completeClockText, maskClockText, stepClockTime } from './clock-text'
import { formatUtcOffset, timeZoneOptions } from './time-zones'
import { formatScheduleTime, toZonedLocalInput, zonedWallTimeToInstant } from './zoned-time'

const t: Translate = (zhCN) => zhCN

// Each row is checked in both directions. The New York rows in March lie on either side of the
// skipped hour: 01:59 and 03:00 are one minute apart in UTC.
test.each([
  ['Asia/Shanghai', '2027-01-02T00:30', '2027-01-01T16:30'],
  ['Asia/Kathmandu', '2027-01-01T08:00', '2027-01-01T02:15'],
  ['America/New_York', '2027-03-14T01:59', '2027-03-14T06:59'],
  ['America/New_York', '2027-03-14T03:00', '2027-03-14T07:00'],
  // These two occur twice; the first one counts.
  ['America/New_York', '2027-11-07T01:30', '2027-11-07T05:30'],
  ['Pacific/Auckland', '2027-04-04T02:30', '2027-04-03T13:30'],
])('%s %s is %s UTC', (zone, wallTime, utc) => {
  expect(zonedWallTimeToInstant(wallTime, zone, t)).toBe(`${utc}:00.000Z`)
  expect(toZonedLocalInput(`${utc}:00Z`, zone)).toBe(wallTime)
})

// New York jumps from 02:00 to 03:00. Lord Howe moves by only half an hour, so 02:15 is missing
// there but 02:30 is not. February 30 is no date in any zone and gets a different message.
test.each([
  ['America/New_York', '2027-03-14T02:30', '不存在'],
  ['Australia/Lord_Howe', '2027-10-03T02:15', '不存在'],
  ['Asia/Shanghai', '2027-02-30T08:00', '有效'],
])('%s has no %s', (zone, wallTime, message) => {
  expect(() => zonedWallTimeToInstant(wallTime, zone, t)).toThrow(message)
})

test('times use a 24-hour clock in English too, and odd input is still shown', () => {
  expect(formatScheduleTime('2027-01-01T16:30:00Z', null, 'en', t)).toBe('Jan 2, 2027, 00:30')
  // Only the year is checked, and a date in mid-January has the same year in every zone.
  expect(formatScheduleTime('2027-01-15T16:30:00Z', 'Mars/Base', 'en', t)).toContain('2027')
  expect([null, 'soon'].map((time) => formatScheduleTime(time, 'Etc/UTC', 'en', t))).toEqual(['无', 'soon'])
})

test('offsets follow the date', () => {
  const zones = ['Etc/UTC', 'Asia/Kathmandu', 'America/New_York', 'Mars/Base']
  // Without a translator the function falls back to the Simplified Chinese text. In July New York
  // is on summer time, hence -04:00.
  const offsets = zones.map((zone) => formatUtcOffset(zone, new Date('2027-07-01')))
  expect(offsets).toEqual(['UTC+00:00', 'UTC+05:45', 'UTC-04:00', 'UTC 偏移未知'])
})

test('the options begin with the preferred zones, hold the chosen one and are found by city or offset', () => {
  const options = timeZoneOptions('Mars/Base', 'en', t)
  const find = (query: string) => options.find(({ searchText }) => searchText.includes(query))?.value
  expect(options[0].city).toBe('Auckland')
  // The 21 preferred zones fill positions 0 to 20, in the order of their English names.
  expect(options[20].city).toBe('Vancouver')
  expect(['0545', 'new york', '上海', 'utc+5:30', 'coordinated', 'mars'].map(find)).toEqual([
    'Asia/Kathmandu',
    'America/New_York',
    'Asia/Shanghai',
    'Asia/Kolkata',
    'Etc/UTC',
    'Mars/Base',
  ])
})

// Masking puts the colon into "0830", while "830" is left for completion. "2400" gains a colon but
// is no valid time, and "8:3" lacks a minute digit, so both stay open to correction.
test.each([
  ['0830', '08:30'],
  ['830', '08:30'],
  ['８：３０', '08:30'],
  ['17', '17:00'],
  ['2400', '24:00'],
  ['8:3', '8:3'],
])('the typed time %s reads %s', (typed, text) => {
  expect(completeClockText(maskClockText(typed))).toBe(text)
})

test('stepping a time goes round midnight', () => {
  expect(stepClockTime('00:00', -1)).toBe('23:59')
  expect(stepClockTime('23:30', 60)).toBe('00:30')
})
