/**
 * Builds a fixed number of sample notices without any randomness, so the same `now` gives the same
 * list. A running number picks the template and the id and varies the text, while a notice's age
 * decides its publish time and whether it starts as read.
 */
export interface SiteNotice {
  id: number
  type: number
  title: string
  /** HTML, as the site's editors write it. */
  content: string
  publishTime: string
  /** Already read when the simulator starts. */
  isRead: boolean
}

const COUNT = 38
const UNREAD = 12
/**
 * The gap between two notices: 37 gaps of 19 hours spread the 38 notices over about 29 days.
 */
const EVERY_MS = 19 * 3600_000

/**
 * Name, old contract, next contract. The templates unpack a row by position, so the order matters.
 */
const VARIETIES = [
  ['沪铜', 'CU2603', 'CU2604'],
  ['铁矿石', 'I2605', 'I2609'],
  ['PTA', 'TA605', 'TA609'],
  ['沪深300股指', 'IF2603', 'IF2606'],
  ['豆粕', 'M2605', 'M2609'],
  ['黄金', 'AU2604', 'AU2606'],
]

type NoticeText = Pick<SiteNotice, 'title' | 'content'>

/** One template per notice type, indexed by the type's number. */
const TEMPLATES: ((number: number) => NoticeText)[] = [
  (number) => {
    // The remainder wraps around the six rows. This template only gets multiples of 4, so it meets
    // rows 0, 2 and 4: number 36 gives row 0, number 32 row 2.
    const [variety, old, next] = VARIETIES[number % VARIETIES.length]
    return {
      title: `${variety}主力合约移仓提醒`,
      content:
        `<p>${variety}主力合约已由 <strong>${old}</strong> 切换为 <strong>${next}</strong>。</p>` +
        `<table border="1" cellpadding="6"><tr><th>项目</th><th>原主力</th><th>新主力</th></tr>` +
        `<tr><td>合约</td><td>${old}</td><td>${next}</td></tr>` +
        `<tr><td>持仓量变化</td><td style="color:#0b7a66">-${18 + number}%</td><td style="color:#d90808">+${21 + number}%</td></tr></table>` +
        `<p>运行中的策略会按各自的换月规则处理，请在收盘前核对持仓。</p>`,
    }
  },
  (number) => ({
    title: `客户端 1.${number % 9}.0 版本更新说明`,
    content:
      `<h3>本次更新</h3><ul><li>账户管理页支持按资金单元查看虚拟台账</li><li>缩短后台启动时间</li>` +
      `<li>修复少数情况下日志重复的问题</li></ul>` +
      `<p>详情见 <a href="https://example.com/release-notes" target="_blank">更新日志</a>。</p>`,
  }),
  (number) => {
    const [variety, contract] = VARIETIES[number % VARIETIES.length]
    return {
      title: `关于提高${variety}合约保证金的通知`,
      content:
        `<p>根据交易所通知，自下一交易日结算时起，<b>${contract}</b> 交易保证金标准由 ${9 + (number % 3)}% 调整为 ` +
        `<span style="font-size:18px;color:red">${12 + (number % 3)}%</span>。</p>` +
        `<p>请各位投资者合理控制仓位，确保账户资金充足，避免因保证金不足被强行平仓。</p><p>&nbsp;</p><p>风险控制部</p>`,
    }
  },
  (number) => {
    const [variety, old, next] = VARIETIES[number % VARIETIES.length]
    return {
      title: `${variety}提前换月至 ${next}`,
      content:
        `<p>因 ${old} 流动性下降，系统将提前换月：</p><ol><li>停止在 ${old} 上开仓；</li><li>平掉 ${old} 剩余持仓；</li>` +
        `<li>在 ${next} 上恢复目标持仓。</li></ol><blockquote>换月期间的滑点计入策略绩效。</blockquote>`,
    }
  },
]

/** The site's notices, newest first. */
export function createNotices(now: number): SiteNotice[] {
  // Age 0 is the newest and gets the highest number: 38 has type 38 % 4 = 2 and id 9038, and was
  // published 40 minutes before `now`. Ages 0 to 11 are unread, 12 to 37 read.
  return Array.from({ length: COUNT }, (_, age) => {
    const number = COUNT - age
    const type = number % TEMPLATES.length
    return {
      id: 9000 + number,
      type,
      ...TEMPLATES[type](number),
      publishTime: new Date(now - age * EVERY_MS - 40 * 60_000).toISOString(),
      isRead: age >= UNREAD,
    }
  })
}
