/*
 * Serves risk control: overviews, threshold configurations, events and their handling, and the
 * rules for the whole system and for single units. Reads turn accounts, units and events of the
 * shared world state into flat rows, which are then filtered and paged. Writes change the stored
 * objects in place, so the next read or check on the same state sees them. Thresholds and rule
 * values are validated before anything is assigned, which means a refused request leaves the old
 * settings intact.
 */
import type { FastifyInstance } from 'fastify'
import { includesText, ok, paged, type IdRoute, type PageQuery } from '../responses'
import { isPending } from '../world/differences'
import { accountFigures, unitFigures } from '../world/money'
import type { RiskEvent, RuleSetting, Thresholds } from '../world/records'
import { GLOBAL_RULES, isNearThreshold, UNIT_RULES, withSettings, type Rule } from '../world/risk'
import type { Account, Unit } from '../world/state'
import { dayText, timeText } from '../world/time'
import { found, Refusal, type World } from '../world/world'

const BASE = '/api/v1/riskAlerts'

/**
 * The decision matters beyond display: the overview counts events with REJECT as intercepted.
 * Typing the table by event type makes the compiler demand an entry for each new type.
 */
const EVENT_KINDS: Record<RiskEvent['type'], { severity: string; decision: string }> = {
  ORDER_REJECTED: { severity: 'WARNING', decision: 'REJECT' },
  SELF_TRADE_BLOCKED: { severity: 'WARNING', decision: 'REJECT' },
  POSITION_DIFFERENCE: { severity: 'WARNING', decision: 'REVIEW' },
  NEAR_THRESHOLD: { severity: 'WARNING', decision: 'ALLOW' },
  EMERGENCY_STOP: { severity: 'CRITICAL', decision: 'STOP' },
}

type ListRoute = {
  Querystring: PageQuery &
    Partial<Record<'keyword' | 'scopeType' | 'severity' | 'handlingStatus' | 'tradeDate', string>>
}
type RuleRoute = { Params: { id: string; key: string }; Body: { ruleValue: number; enabled: boolean } }

/** Thresholds, pre-trade rules and risk events. */
export function riskRoutes(service: FastifyInstance, world: World): void {
  const { state } = world
  const accountOf = (id: string) => world.account(Number(id))
  const eventPage = (events: RiskEvent[], query: ListRoute['Querystring']) => {
    // A missing filter defaults to ALL and admits every value.
    const allows = (value: string, filter = 'ALL') => filter === 'ALL' || filter === value
    // map has already produced a new array, so reverse puts the last stored event first without
    // touching the state.
    const rows = events.map((event) => eventRow(world, event)).reverse()
    return ok(
      paged(
        rows.filter((row) => allows(row.severity, query.severity) && allows(row.handlingStatus, query.handlingStatus)),
        query,
      ),
    )
  }

  service.get<ListRoute>(`${BASE}/overview`, async ({ query }) => ok(overview(world, state.accounts, query.tradeDate)))
  service.get<IdRoute>(`${BASE}/realAccounts/:id/overview`, async ({ params }) =>
    ok(overview(world, [accountOf(params.id)])),
  )

  // Accounts get a row only in PARTITIONED mode, whereas units are listed whatever the mode of
  // their account. Account rows come before unit rows, and an absent scopeType keeps both.
  service.get<ListRoute>(`${BASE}/configurations`, async ({ query }) => {
    const accounts = state.accounts.filter(({ mode }) => mode === 'PARTITIONED').map(accountConfiguration)
    const rows = [...accounts, ...state.units.map((unit) => unitConfiguration(world, unit))]
      .filter(({ scopeType }) => !query.scopeType || scopeType === query.scopeType)
      .filter((row) => includesText([row.objectName, row.accountName, row.accountCode], query.keyword))
    return ok(paged(rows, query))
  })

  service.get<IdRoute>(`${BASE}/realAccounts/:id/assetUnits`, async ({ params }) =>
    ok(world.unitsOf(accountOf(params.id)).map((unit) => unitConfiguration(world, unit))),
  )

  // Shows a single day, by default the current day of the world state. The account's event list
  // below has no such limit.
  service.get<ListRoute>(`${BASE}/events`, async ({ query }) =>
    eventPage(
      state.riskEvents.filter(({ occurredAt }) => dayText(occurredAt) === (query.tradeDate ?? state.day)),
      query,
    ),
  )
  service.get<IdRoute & ListRoute>(`${BASE}/realAccounts/:id/events`, async ({ params, query }) =>
    eventPage(
      state.riskEvents.filter(({ accountId }) => accountId === Number(params.id)),
      query,
    ),
  )

  service.put<IdRoute & { Body: { handlingStatus: RiskEvent['status'] } }>(
    `${BASE}/events/:id/handling`,
    async ({ params, body }) => {
      // The found event is the stored object itself, so assigning its status is the whole update.
      found(
        state.riskEvents.find(({ id }) => id === Number(params.id)),
        '风控事件不存在',
      ).status = body.handlingStatus
      return ok()
    },
  )

  // The built-in rule is a constant row, sent apart from the rules whose settings are stored.
  service.get(`${BASE}/globalRules`, async () => {
    const builtInRules = [
      { ruleKey: 'SELF_TRADE_GUARD', ruleValue: 1, unit: 'BOOLEAN', enabled: true, label: '防自成交' },
    ]
    return ok({ items: ruleRows(GLOBAL_RULES, state.globalRules), builtInRules })
  })
  service.put<RuleRoute>(`${BASE}/globalRules/:key`, async ({ params, body }) =>
    saveRule(GLOBAL_RULES, state.globalRules, params.key, body),
  )

  service.get<IdRoute>(`${BASE}/assetUnits/:id/rules`, async ({ params }) =>
    ok({ items: ruleRows(UNIT_RULES, world.unit(params.id).rules) }),
  )
  service.put<RuleRoute>(`${BASE}/assetUnits/:id/rules/:key`, async ({ params, body }) =>
    saveRule(UNIT_RULES, world.unit(params.id).rules, params.key, body),
  )

  // Registers the same two routes for accounts and for units; only the lookup of the owner
  // differs.
  for (const [scope, ownerOf] of Object.entries({
    realAccounts: accountOf,
    // The arrow function calls unit on world, so the method keeps its receiver. Passed bare, it
    // would lose it.
    assetUnits: (id: string) => world.unit(id),
  })) {
    service.put<IdRoute & { Body: Thresholds }>(`${BASE}/${scope}/:id/thresholds`, async ({ params, body }) => {
      const { dailyLossLimit, marginRatioLimit, nearThresholdRatio, enabled } = body
      // Limits are fractions, so 0.05 stands for 5%. Exactly 1 is allowed and 0 is not. A missing
      // value or NaN fails the comparison too and is refused.
      if (![dailyLossLimit, marginRatioLimit, nearThresholdRatio].every((limit) => limit > 0 && limit <= 1))
        throw new Refusal('阈值必须大于 0 且不超过 100%')
      // Replaces the thresholds as a whole with just these four fields, so other properties of the
      // body are not stored.
      ownerOf(params.id).thresholds = { dailyLossLimit, marginRatioLimit, nearThresholdRatio, enabled }
      return ok()
    })
    service.put<IdRoute & { Body: { enabled: boolean } }>(
      `${BASE}/${scope}/:id/configurationStatus`,
      async ({ params, body }) => {
        // Switches the configuration on or off and keeps its limits, so they are still there when
        // it is enabled again.
        ownerOf(params.id).thresholds.enabled = body.enabled
        return ok()
      },
    )
  }

  service.post<IdRoute & { Body: { enabled: boolean } }>(
    `${BASE}/assetUnits/:id/circuitBreak`,
    async ({ params, body }) => {
      world.unit(params.id).circuitBroken = body.enabled
      return ok()
    },
  )
}

/**
 * With no day given, the current day of the world state applies. The day limits only the intercept
 * count; pending differences count regardless of age.
 */
function overview(world: World, accounts: Account[], day = world.state.day) {
  const { state } = world
  const inScope = ({ accountId }: { accountId: number }) => accounts.some(({ id }) => id === accountId)
  const units = state.units.filter(inScope)
  // Any state other than STOPPED counts as running. Of 5 units with 2 stopped, 3 are running, and
  // only those 3 are tested against their thresholds. The accounts in scope are all tested and
  // added to the same number.
  const running = units.filter(({ run }) => run !== 'STOPPED')
  const intercepted = state.riskEvents.filter(
    (event) => inScope(event) && EVENT_KINDS[event.type].decision === 'REJECT',
  )
  return {
    stoppedStrategyCount: units.length - running.length,
    nearThresholdCount:
      accounts.filter((account) => isNearThreshold(account.thresholds, accountFigures(state, account))).length +
      running.filter((unit) => isNearThreshold(unit.thresholds, unitFigures(state, unit))).length,
    todayInterceptCount: intercepted.filter(({ occurredAt }) => dayText(occurredAt) === day).length,
    pendingDifferenceCount: state.differences.filter(inScope).filter(isPending).length,
    runningStrategyCount: running.length,
    runningStrategies: running.map(({ id, name }) => ({ assetUnitId: id, assetUnitName: name, strategyName: name })),
  }
}

/**
 * Takes enabled out of the limits and sends it under another name, so a row does not carry both.
 */
const thresholdFields = ({ enabled, ...limits }: Thresholds) => ({
  ...limits,
  configurationEnabled: enabled,
  isNew: false,
})

const accountConfiguration = ({ id, name, code, thresholds }: Account) => ({
  scopeType: 'REAL_ACCOUNT',
  scopeId: id,
  objectId: id,
  objectName: name,
  objectCode: code,
  realAccountId: id,
  accountName: name,
  accountCode: code,
  ...thresholdFields(thresholds),
})

/**
 * Starts from the row of the unit's account and overwrites it, so the order of the properties
 * matters. Scope, object and thresholds become the unit's own, while realAccountId, accountName
 * and accountCode stay those of the account.
 */
const unitConfiguration = (world: World, { id, name, accountId, workflowId, thresholds }: Unit) => ({
  ...accountConfiguration(world.account(accountId)),
  scopeType: 'ASSET_UNIT',
  scopeId: id,
  objectId: id,
  objectName: name,
  objectCode: `AU-${id}`,
  assetUnitId: id,
  assetUnitName: name,
  strategyName: world.workflow(workflowId).name,
  ...thresholdFields(thresholds),
})

/**
 * An event may concern the account alone. The check for undefined then avoids a unit lookup and
 * sends null as the name.
 */
function eventRow(world: World, { id, accountId, unitId, occurredAt, type, status, content }: RiskEvent) {
  const account = world.account(accountId)
  return {
    riskEventId: id,
    occurredAt: timeText(occurredAt),
    eventType: type,
    ...EVENT_KINDS[type],
    handlingStatus: status,
    assetUnitName: unitId === undefined ? null : world.unit(unitId).name,
    accountName: account.name,
    accountCode: account.code,
    content,
  }
}

/**
 * usingSystemDefault depends on whether a setting is stored, not on its value. A rule saved with a
 * value equal to the default therefore no longer counts as default.
 */
const ruleRows = (rules: Rule[], settings: Record<string, RuleSetting>) =>
  withSettings(rules, settings).map(({ key, value, unit, enabled, label }) => ({
    ruleKey: key,
    ruleValue: value,
    unit,
    enabled,
    label,
    usingSystemDefault: !(key in settings),
  }))

/**
 * Serves global and unit rules alike, since the caller passes the rule list and the settings
 * object that belong together. That object is the stored one and is changed directly.
 */
function saveRule(
  rules: Rule[],
  settings: Record<string, RuleSetting>,
  key: string,
  { ruleValue, enabled }: RuleRoute['Body'],
) {
  const rule = found(
    rules.find((each) => each.key === key),
    '风控规则不存在',
  )
  // Zero is valid for every rule. The upper bound of 1 applies to RATIO rules only, so 1.2 is
  // refused there but accepted for a rule in another unit.
  if (!Number.isFinite(ruleValue) || ruleValue < 0 || (rule.unit === 'RATIO' && ruleValue > 1))
    throw new Refusal('规则数值无效')
  // Replaces the value and the enabled flag together, so a request that only switches a rule must
  // still send its value.
  settings[key] = { value: ruleValue, enabled }
  return ok()
}
