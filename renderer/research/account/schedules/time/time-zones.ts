/*
 * Builds the time zone choices, each with a label made of city and UTC offset and a text to search
 * in. The ids come from the platform, the preferred table and the current choice; Intl supplies
 * the offsets and the names of zones outside the table. Options show the offset at the moment they
 * are built, so it changes with summer time. An id that the platform rejects still gives an
 * option, with the id as its name.
 */
import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'
import { textForLocale, type TextTriple } from '@/renderer/research/foundation/messages/locale'
import { ownEntry } from '@/renderer/utils/values'

/**
 * The texts are Simplified Chinese, Traditional Chinese and English. The keys also form the
 * preferred group, so adding a zone here moves it to the front of the options.
 */
const TIME_ZONE_LABELS: Record<string, TextTriple> = {
  'Asia/Shanghai': ['上海', '上海', 'Shanghai'],
  'Asia/Hong_Kong': ['香港', '香港', 'Hong Kong'],
  'Asia/Taipei': ['台北', '台北', 'Taipei'],
  'Asia/Tokyo': ['东京', '東京', 'Tokyo'],
  'Asia/Seoul': ['首尔', '首爾', 'Seoul'],
  'Asia/Singapore': ['新加坡', '新加坡', 'Singapore'],
  'Asia/Bangkok': ['曼谷', '曼谷', 'Bangkok'],
  'Asia/Kolkata': ['加尔各答', '加爾各答', 'Kolkata'],
  'Asia/Kathmandu': ['加德满都', '加德滿都', 'Kathmandu'],
  'Australia/Sydney': ['悉尼', '悉尼', 'Sydney'],
  'Pacific/Auckland': ['奥克兰', '奧克蘭', 'Auckland'],
  'Europe/London': ['伦敦', '倫敦', 'London'],
  'Europe/Paris': ['巴黎', '巴黎', 'Paris'],
  'Europe/Berlin': ['柏林', '柏林', 'Berlin'],
  'America/Los_Angeles': ['洛杉矶', '洛杉磯', 'Los Angeles'],
  'America/Denver': ['丹佛', '丹佛', 'Denver'],
  'America/Chicago': ['芝加哥', '芝加哥', 'Chicago'],
  'America/New_York': ['纽约', '紐約', 'New York'],
  'America/Toronto': ['多伦多', '多倫多', 'Toronto'],
  'America/Vancouver': ['温哥华', '溫哥華', 'Vancouver'],
  'Etc/UTC': ['协调世界时', '協調世界時', 'Coordinated Universal Time'],
}

const PREFERRED_TIME_ZONES = Object.keys(TIME_ZONE_LABELS)

/**
 * Used only where Intl.supportedValuesOf is missing. Overlap with the preferred zones does no
 * harm, since the lists are joined in a set.
 */
const FALLBACK_TIME_ZONES = [
  'Africa/Cairo',
  'Africa/Johannesburg',
  'America/Anchorage',
  'America/Halifax',
  'America/Mexico_City',
  'America/Sao_Paulo',
  'Asia/Dubai',
  'Asia/Jerusalem',
  'Asia/Kathmandu',
  'Asia/Riyadh',
  'Europe/Athens',
  'Europe/Moscow',
]

export interface TimeZoneOption {
  /** The zone's id. */
  value: string
  label: string
  city: string
  /**
   * Includes the brackets, so that city and shownOffset together make up the label.
   */
  shownOffset: string
  /**
   * In lower case; a query has to be lowered as well before it is compared.
   */
  searchText: string
}

/** The platform lists some preferred zones under older names ("Asia/Katmandu") or not at all ("Etc/UTC"). */
function listTimeZones(): string[] {
  return [...new Set([...(Intl.supportedValuesOf?.('timeZone') ?? FALLBACK_TIME_ZONES), ...PREFERRED_TIME_ZONES])]
}

/** Undefined when the platform does not know the zone. */
function zoneName(timeZone: string, locale: string, timeZoneName: 'longOffset' | 'longGeneric', at: Date) {
  // An unknown zone makes the constructor throw. That gives undefined, while a known zone without
  // a name part gives an empty string; formatUtcOffset relies on the difference.
  try {
    const parts = new Intl.DateTimeFormat(locale, { timeZone, timeZoneName }).formatToParts(at)
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? ''
  } catch {
    return undefined
  }
}

export function formatUtcOffset(zone: string, at = new Date(), t: Translate = (zhCN) => zhCN): string {
  // The name is read in English whatever the user's language, because the pattern below expects
  // forms like "GMT+05:45".
  const name = zoneName(zone, 'en', 'longOffset', at)
  // An empty name counts as GMT. A bare "GMT" matches without groups, and the defaults below turn
  // it into UTC+00:00.
  const match = name !== undefined && /(?:GMT|UTC)(?:([+-])(\d{1,2})(?::?(\d{2}))?)?$/i.exec(name || 'GMT')
  if (!match) return t('UTC 偏移未知', 'UTC 偏移未知', 'UTC offset unavailable')
  const [, sign = '+', hours = '00', minutes = '00'] = match
  return `UTC${sign}${hours.padStart(2, '0')}:${minutes}`
}

const zoneGenericName = (zone: string, locale: ResearchLocale) =>
  zoneName(zone, locale, 'longGeneric', new Date()) || zone

function timeZoneLabel(zone: string, locale: ResearchLocale): string {
  const texts = ownEntry(TIME_ZONE_LABELS, zone)
  return texts ? textForLocale(texts, locale) : zoneGenericName(zone, locale)
}

function timeZoneSearchText(zone: string, city: string, offset: string, locale: ResearchLocale): string {
  // Holds the city in all three scripts, so "上海" finds Shanghai in the English interface too.
  const cities = ownEntry(TIME_ZONE_LABELS, zone)?.join(' ') ?? city
  // Three spellings of one offset: UTC+05:30, UTC+0530 and UTC+5:30.
  const offsets = [offset, offset.replace(':', ''), offset.replace(/([+-])0(\d):/, '$1$2:')]
  return [city, cities, zone.replaceAll('_', ' '), zone, ...offsets].join(' ').toLocaleLowerCase(locale)
}

export function timeZoneOption(zone: string, locale: ResearchLocale, t: Translate): TimeZoneOption {
  const city = timeZoneLabel(zone, locale)
  const offset = formatUtcOffset(zone, new Date(), t)
  const shownOffset = locale === 'en' ? ` (${offset})` : `（${offset}）`
  const searchText = timeZoneSearchText(zone, city, offset, locale)
  return { value: zone, label: city + shownOffset, city, shownOffset, searchText }
}

/** Every zone and the chosen one: the preferred zones first, each group ordered by city. */
export function timeZoneOptions(chosen: string, locale: ResearchLocale, t: Translate): TimeZoneOption[] {
  const collator = new Intl.Collator(locale)
  const group = ({ value }: TimeZoneOption) => (PREFERRED_TIME_ZONES.includes(value) ? 0 : 1)
  // The chosen zone is added so that it can still be shown when the platform does not list it; the
  // set drops it if it is already there.
  return [...new Set([...listTimeZones(), chosen])]
    .filter((zone) => zone !== '')
    .map((zone) => timeZoneOption(zone, locale, t))
    .sort((a, b) => group(a) - group(b) || collator.compare(a.city, b.city))
}
