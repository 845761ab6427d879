/*
 * Reads risk overviews, threshold configurations, events and rules, and writes changes to them.
 * Reads pass the pending answer and a reader from ./records to readData; writes return the result
 * of httpPut or httpPost directly. Addresses come in two kinds, for an account and for a capital
 * unit, and thresholdsWriter makes the same write for either from the function that builds the
 * address. Nothing is cached here, so a changed value is seen only after another read.
 */
import { httpGet, httpPost, httpPut, type RequestOptions } from '@/renderer/shell/http'
import { readData } from '../envelope'
import { readListPage } from '../fields'
import {
  readConfiguration,
  readGlobalRules,
  readRiskEvent,
  readRiskOverview,
  readRules,
  type RiskHandlingStatus,
  type RiskScopeType,
} from './records'

const RISK = '/api/v1/riskAlerts'
/**
 * Account and unit ids are both plain numbers, so the compiler does not notice when one is passed
 * for the other. This and unitUrl have the same signature, which lets thresholdsWriter take
 * either.
 */
const accountUrl = (realAccountId: number) => `${RISK}/realAccounts/${realAccountId}`
const unitUrl = (assetUnitId: number) => `${RISK}/assetUnits/${assetUnitId}`

/**
 * Serves the list of all configurations and an account's list of units, which therefore have the
 * same row type.
 */
const readConfigurations = (data: unknown) => readListPage(data, readConfiguration)
const readEvents = (data: unknown) => readListPage(data, readRiskEvent)

/** No loading overlay: it would cover the emergency stop. */
const thresholdsWriter =
  (urlOf: (id: number) => string) =>
  (
    id: number,
    dailyLossLimit: number,
    marginRatioLimit: number,
    nearThresholdRatio: number,
    enabled: boolean,
    operator: string,
  ) =>
    httpPut(`${urlOf(id)}/thresholds`, {
      dailyLossLimit,
      marginRatioLimit,
      nearThresholdRatio,
      enabled,
      operator,
    })

/** Thresholds, pre-trade rules and risk events. Callers check for success code 0. */
export const riskAlertsApi = {
  // Without a date, or with an empty one, no query is sent at all, rather than an empty tradeDate.
  getAggregateOverview: (tradeDate?: string, options?: RequestOptions) =>
    readData(httpGet(`${RISK}/overview`, tradeDate ? { tradeDate } : undefined, options), readRiskOverview),

  // The scopeType comes after the options, so filtering by it takes options or undefined in fourth
  // place.
  listConfigurations: (page = 1, pageSize = 50, keyword = '', options?: RequestOptions, scopeType?: RiskScopeType) =>
    readData(httpGet(`${RISK}/configurations`, { page, pageSize, keyword, scopeType }, options), readConfigurations),

  // The params are spread last and override the defaults: { page: 2 } asks for page 2 with 50 rows
  // of every severity. A key that is present but undefined overrides its default too, so leave out
  // what is not meant to be set.
  listAggregateEvents: (params?: object, options?: RequestOptions) =>
    readData(
      httpGet(`${RISK}/events`, { severity: 'ALL', handlingStatus: 'ALL', page: 1, pageSize: 50, ...params }, options),
      readEvents,
    ),

  // The same reader as for the aggregate overview, so both can be shown by the same code.
  getOverview: (realAccountId: number, options?: RequestOptions) =>
    readData(httpGet(`${accountUrl(realAccountId)}/overview`, undefined, options), readRiskOverview),

  listAssetUnits: (realAccountId: number, options?: RequestOptions) =>
    readData(httpGet(`${accountUrl(realAccountId)}/assetUnits`, undefined, options), readConfigurations),

  /** @public */
  listEvents: (realAccountId: number, page = 1, pageSize = 50, options?: RequestOptions) =>
    readData(
      httpGet(`${accountUrl(realAccountId)}/events`, { handlingStatus: 'ALL', page, pageSize }, options),
      readEvents,
    ),

  // Gives an object with two lists, rules and builtInRules, whereas getAssetUnitRules gives a
  // single array.
  listGlobalRules: (options?: RequestOptions) =>
    readData(httpGet(`${RISK}/globalRules`, undefined, options), readGlobalRules),

  // The value and the enabled flag go out together, so a caller that only switches a rule on or
  // off must send its current value as well. The key becomes part of the path.
  updateGlobalRule: (
    ruleKey: string,
    ruleValue: number,
    enabled: boolean,
    operator: string,
    options?: RequestOptions,
  ) => httpPut(`${RISK}/globalRules/${ruleKey}`, { ruleValue, enabled, operator }, options),

  getAssetUnitRules: (assetUnitId: number, options?: RequestOptions) =>
    readData(httpGet(`${unitUrl(assetUnitId)}/rules`, undefined, options), readRules),

  // The same body as for a global rule, but under the unit's address. Both ids are needed, since
  // the rule key alone does not say which unit is meant.
  updateAssetUnitRule: (
    assetUnitId: number,
    ruleKey: string,
    ruleValue: number,
    enabled: boolean,
    operator: string,
    options?: RequestOptions,
  ) => httpPut(`${unitUrl(assetUnitId)}/rules/${ruleKey}`, { ruleValue, enabled, operator }, options),

  updateThresholds: thresholdsWriter(unitUrl),
  updateAccountThresholds: thresholdsWriter(accountUrl),

  // Sends the enabled flag without any thresholds. updateThresholds also carries that flag, but
  // needs all three limits with it.
  setConfigurationStatus: (assetUnitId: number, enabled: boolean, operator: string) =>
    httpPut(`${unitUrl(assetUnitId)}/configurationStatus`, { enabled, operator }),

  // The account counterpart of setConfigurationStatus; the two differ only in the address.
  setAccountConfigurationStatus: (realAccountId: number, enabled: boolean, operator: string) =>
    httpPut(`${accountUrl(realAccountId)}/configurationStatus`, { enabled, operator }),

  /** @public */
  setCircuitBreak: (assetUnitId: number, enabled: boolean, operator: string, reason: string) =>
    httpPost(
      `${unitUrl(assetUnitId)}/circuitBreak`,
      { enabled, operator, reason },
      { showLoading: enabled ? '触发熔断中…' : '解除熔断中…' },
    ),

  /** @public */
  handleEvent: (riskEventId: number, handlingStatus: RiskHandlingStatus, operator: string, note?: string) =>
    httpPut(
      `${RISK}/events/${riskEventId}/handling`,
      { handlingStatus, operator, note },
      { showLoading: '更新告警状态中…' },
    ),
}
