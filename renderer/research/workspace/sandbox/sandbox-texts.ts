/*
 * Words the state of a sandbox for the user: a label, the countdown to its idle shutdown and the
 * lines about billing. The functions take the sandbox and the time on the service's clock, and
 * leave decisions about deadlines and prewarming to the sandbox rules. informationLines joins the
 * billing text with what applies at the moment and ends with two fixed sentences about closing.
 */
import { isActiveMinutePolicy } from '@/renderer/research/foundation/amounts/billing'
import { creditsUnit } from '@/renderer/research/foundation/amounts/credits'
import { formatDurationText, formatServerDateTime } from '@/renderer/research/foundation/formats'
import { t, useI18n } from '@/renderer/research/foundation/i18n'
import type { SandboxInfo } from '@/renderer/research/foundation/sandbox/sandbox-info'
import { idleDeadlineOf, isPrewarming } from './sandbox-rules'

const timeOfDay = (time: number | string) =>
  formatServerDateTime(time, useI18n().locale.value, { hour: 'numeric', minute: '2-digit' })

/**
 * The whole table is built on each call, so the labels follow the current language.
 */
export const stateLabel = (state: SandboxInfo['state']): string =>
  ({
    not_started: t('沙箱未启动', '沙箱未啟動', 'Sandbox not started'),
    starting: t('沙箱启动中', '沙箱啟動中', 'Sandbox starting'),
    running: t('沙箱运行中', '沙箱運行中', 'Sandbox running'),
    idle: t('沙箱空闲', '沙箱閒置', 'Sandbox idle'),
    stopping: t('沙箱关闭中', '沙箱關閉中', 'Sandbox shutting down'),
    error: t('沙箱异常', '沙箱異常', 'Sandbox error'),
  })[state]

/** Empty when no shutdown is due. */
export function countdownText(info: SandboxInfo | undefined, serverNow: number): string {
  const deadline = idleDeadlineOf(info)
  if (deadline === undefined) return ''
  const clock = timeOfDay(deadline)
  // Rounded up, so 200 ms still count as one second, and the closing text appears no earlier than
  // the deadline itself.
  const secondsLeft = Math.ceil((deadline - serverNow) / 1000)
  if (secondsLeft <= 0) {
    return t(`空闲沙箱即将关闭 · ${clock}`, `閒置沙箱即將關閉 · ${clock}`, `Idle sandbox is closing · ${clock}`)
  }
  const [minutes, seconds] = [Math.floor(secondsLeft / 60), secondsLeft % 60]
  // A part that is zero is left out: 61 seconds give "1m 1s", 60 give "1m" and 59 give "59s". As
  // secondsLeft is at least 1 here, one part remains in any case.
  const left = [minutes > 0 && minutes + t(' 分钟', ' 分鐘', 'm'), seconds > 0 && seconds + t(' 秒', ' 秒', 's')]
    .filter(Boolean)
    .join(' ')
  return t(
    `空闲关闭倒计时 ${left} · ${clock}`,
    `閒置關閉倒數 ${left} · ${clock}`,
    `Idle shutdown in ${left} · ${clock}`,
  )
}

/**
 * The order of the cases matters, as the first that fits wins. The policy of active minutes comes
 * before the mode, then free prewarming and idling, then the mode "off". What remains is charged,
 * or merely recorded, for the whole time online.
 */
function sandboxBillingText(info: SandboxInfo | undefined, serverNow: number): string {
  if (!info) {
    return t('当前计费规则暂不可用。', '目前計費規則暫時無法使用。', 'Billing rules are currently unavailable.')
  }
  const { mode, minute_billing_policy, rate_per_minute, started_at } = info.billing
  const rate = `${rate_per_minute} ${creditsUnit(useI18n().locale.value)}`
  if (isActiveMinutePolicy(minute_billing_policy)) {
    return t(
      `仅在正式任务执行期间按实际使用时长计费，预热、排队、历史准备和空闲不计费。按 ${rate}/分钟计费，不足一分钟按一分钟计（向上取整）。`,
      `僅在正式任務執行期間按實際使用時間計費，預熱、排隊、歷史準備和閒置不計費。按 ${rate}/分鐘計費，不足一分鐘按一分鐘計（無條件進位）。`,
      `Only formal task execution is billed by actual usage time. Prewarming, queueing, history preparation, and idle time are free. Usage is ${rate} per minute, rounded up to whole minutes.`,
    )
  }
  // An idle sandbox with no start of billing is treated like a prewarming one, even when its
  // prewarm window is over or was not reported.
  if (isPrewarming(info, serverNow) || (info.state === 'idle' && started_at === null)) {
    return t(
      'Pi 预热和空闲期间不计费；正式任务开始执行后才按实际使用时长计费。',
      'Pi 預熱和閒置期間不計費；正式任務開始執行後才按實際使用時間計費。',
      'Pi prewarming and idle time are free. Billing by actual usage time starts when a formal task begins execution.',
    )
  }
  if (mode === 'off') {
    return t(
      '沙箱在线期间（含空闲）不会收取沙箱费用。',
      '沙箱在線期間（含閒置）不會收取沙箱費用。',
      'No sandbox charges apply while online, including idle time.',
    )
  }
  // In shadow mode the usage is recorded but costs nothing. Chinese says so within the verb, while
  // English adds a sentence at the end.
  const isShadow = mode === 'shadow'
  const verb = isShadow ? t('记录，不会实际扣费', '記錄，不會實際扣款', 'recorded') : t('计费', '計費', 'charged')
  return t(
    `沙箱在线期间（含空闲）按 ${rate}/分钟${verb}。不足一分钟按一分钟计（向上取整）。`,
    `沙箱在線期間（含閒置）按 ${rate}/分鐘${verb}。不足一分鐘按一分鐘計（無條件進位）。`,
    `Sandbox usage is ${verb} at ${rate} per minute while online, including idle time. Partial minutes are rounded up.${isShadow ? ' No Credits are charged.' : ''}`,
  )
}

function usageText({ active_ms, billed_minutes: billed }: SandboxInfo['billing']): string {
  // The active time is in milliseconds: 3,725,000 read "1 hr 2 min 5 sec" in English. The billed
  // minutes are shown as the service reports them, not derived from that time.
  const active = formatDurationText(active_ms, useI18n().locale.value)
  return t(
    `实际使用时长：${active} · 计费分钟：${billed}`,
    `實際使用時間：${active} · 計費分鐘：${billed}`,
    `Actual usage time: ${active} · Billed minutes: ${billed}`,
  )
}

/** The sentences of the settings card. */
export function informationLines(info: SandboxInfo | undefined, serverNow: number): string[] {
  const lines = [sandboxBillingText(info, serverNow)]
  const billsActiveTime = isActiveMinutePolicy(info?.billing.minute_billing_policy)
  if (info && billsActiveTime) lines.push(usageText(info.billing))
  // isPrewarming is false without an end time anyway; the first check also tells the compiler that
  // there is a time to format.
  if (info?.prewarm_until && isPrewarming(info, serverNow)) {
    const time = timeOfDay(info.prewarm_until)
    lines.push(
      t(`Pi 预热免费，免费窗口至 ${time}`, `Pi 預熱免費，免費時段至 ${time}`, `Pi prewarming is free until ${time}`),
    )
  }
  // Limited to the policy of active minutes, because under the other rules idle time may be
  // charged, and the billing text already covers it.
  if (billsActiveTime && info?.state === 'idle') {
    lines.push(
      t(
        '沙箱当前空闲中，空闲时长不计费。',
        '沙箱目前閒置中，閒置時間不計費。',
        'The sandbox is idle; idle time is not billed.',
      ),
    )
  }
  // The closing sentences hold for any sandbox, so they appear even while there is no information
  // about it.
  return [
    ...lines,
    t(
      '关闭沙箱后，已保存文件和会话会保留，内存进程与临时环境不会保留。',
      '關閉沙箱後，已儲存的檔案與工作階段會保留，記憶體中的程序與暫存環境不會保留。',
      'Saved files and sessions remain after the sandbox closes. In-memory processes and temporary environments are cleared.',
    ),
    t(
      '关闭工作台只关闭界面。正在运行的任务会继续，沙箱空闲后会自动回收。',
      '關閉工作台只會關閉介面。執行中的任務會繼續，沙箱閒置後會自動回收。',
      'Closing the workspace only closes the interface. Running tasks continue, and the sandbox is reclaimed when idle.',
    ),
  ]
}
