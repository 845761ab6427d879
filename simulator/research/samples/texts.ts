/*
 * Holds the wording of the sample files as functions of a translator, each t() call giving
 * simplified Chinese, traditional Chinese and English in that order. The functions only build
 * strings and lists, and files.ts decides the paths. Some texts depend on each other: the report
 * repeats the script's default parameters, and its relative links must match the paths chosen
 * there.
 */
import type { Translate } from '../language'

/**
 * Returns a Python script. The atrStop option changes two places that belong together: the
 * definitions at the top and the stop formula that uses them. In the script, a volatility of 0.24
 * against the target of 0.12 gives a weight of 0.5, and calmer markets are capped at 1. The final
 * shift applies each weight a day after its signal, and days without enough history become 0.
 */
export const trendScript = (t: Translate, { targetVolatility = '0.12', atrStop = false } = {}) => `import numpy as np
import pandas as pd

FAST, SLOW = 5, 20
TARGET_VOL = ${targetVolatility}  # ${t('目标年化波动', '目標年化波動', 'annual volatility target')}
${atrStop ? ATR_FUNCTION : 'STOP_LOSS = 0.08\n'}

def weights(bars):
    close = bars.close
    ma5 = close.rolling(FAST).mean()
    ma20 = close.rolling(SLOW).mean()

    # ${t('波动升高时自动降低仓位', '波動升高時自動降低倉位', 'Hold less when volatility rises')}
    ret = close.pct_change()
    vol = ret.rolling(20).std() * np.sqrt(252)
    weight = (TARGET_VOL / vol).clip(0, 1)

    # ${t('跌破止损线后清仓', '跌破止損線後清倉', 'Exit below the stop')}
    peak = close.rolling(SLOW).max()
    stop = ${atrStop ? 'peak - ATR_TIMES * atr(bars)' : 'peak * (1 - STOP_LOSS)'}
    hold = (ma5 > ma20) & (close > stop)
    return (hold * weight).shift(1).fillna(0)


if __name__ == "__main__":
    bars = pd.read_csv("uploads/daily-bars.csv")
    print(weights(bars).tail())
`

/**
 * Inserted by trendScript(), which may only be called once this module has loaded, since the
 * constant is declared below it. The range includes the previous close to count gaps: with a
 * previous close of 4.00, a high of 4.20 and a low of 4.10 it is 0.20, not 0.10. The closing line
 * break matches the fixed stop's, which keeps the spacing before the next function.
 */
const ATR_FUNCTION = `ATR_DAYS, ATR_TIMES = 14, 2


def atr(bars):
    prev = bars.close.shift(1)
    high = np.maximum(bars.high, prev)
    low = np.minimum(bars.low, prev)
    return (high - low).rolling(ATR_DAYS).mean()
`

/**
 * The values in the table are typed in, not read from the script, so a change to its defaults has
 * to be made here as well.
 */
export const trendReport = (
  t: Translate,
) => `# ${t('宽基 ETF 趋势跟踪', '寬基 ETF 趨勢跟蹤', 'Broad ETF trend following')}

${t('用 5 日与 20 日均线判断趋势，按 20 日波动率调仓。', '以 5 日與 20 日均線判斷趨勢，按 20 日波動率調倉。', 'Trend by the 5 and 20 day averages, sized by 20 day volatility.')}

![${t('净值曲线', '淨值曲線', 'Equity curve')}](equity.png)

| ${t('参数 | 取值', '參數 | 取值', 'Parameter | Value')} |
| --- | ---: |
| FAST | 5 |
| SLOW | 20 |
| TARGET_VOL | 0.12 |

## ${t('待办', '待辦', 'To do')}

- [x] ${t('信号滞后一天，避免未来数据', '訊號滯後一天，避免未來資料', 'Lag the signal by one day')}: [backtest.py](backtest.py)
- [ ] ${t('按清单复核', '按清單覆核', 'Go through the checklist')}: [checklist.md](../knowledge/checklist.md)
`

/**
 * Plain sentences without list marks, because addSampleFiles() puts the checkbox before each.
 */
export const checklist = (t: Translate) => [
  t('信号只用当时已知的数据', '訊號只用當時已知的資料', 'Signals use only data known at the time'),
  t('手续费与滑点已计入', '手續費與滑價已計入', 'Fees and slippage are included'),
  t('样本外区间不少于一年', '樣本外區間不少於一年', 'At least one year is out of sample'),
  t('参数上下浮动 20% 后结论不变', '參數上下浮動 20% 後結論不變', 'Results survive a 20% change of each parameter'),
]

export const agentInstructions = (t: Translate) => `# ${t('工作区约定', '工作區約定', 'Workspace conventions')}

- ${t('先给结论，再给数据。', '先給結論，再給資料。', 'State the conclusion first, then the data.')}
- ${t('任务产出放在', '任務產出放在', 'Task output goes into')} \`artifacts/\`
- ${t('回测前先过一遍', '回測前先過一遍', 'Before a backtest, go through')} [checklist.md](knowledge/checklist.md)
`

/** By the skill's folder below "Skills". */
export const skills = (t: Translate): Record<string, string> => ({
  'YuneSkills/yune-data': t('查询行情、财务与宏观数据', '查詢行情、財務與宏觀資料', 'Query market and company data'),
  'YuneSkills/yune-factor': t('编写因子并运行因子分析', '撰寫因子並執行因子分析', 'Write and analyse factors'),
  'YuneSkills/yune-strategy': t('编写策略、回测与参数调优', '撰寫策略、回測與參數調優', 'Write and tune strategies'),
  'YuneSkills/yune-skill-creator': t('把常用流程整理成个人技能', '把常用流程整理成個人技能', 'Create a personal skill'),
  'CustomSkills/daily-recap': t('按固定格式生成每日复盘', '按固定格式產生每日覆盤', 'Write the daily recap'),
})

/**
 * The front matter must start at the very first character. The description goes in unquoted and
 * also becomes the heading, so it has to stay on one line and must not contain a colon followed by
 * a space.
 */
export const skillText = (t: Translate, name: string, description: string) => `---
name: ${name}
description: ${description}
---

# ${description}

1. ${t('确认标的、区间和用途。', '確認標的、區間和用途。', 'Confirm the instrument, the period and the purpose.')}
2. ${t('把脚本写入任务目录并运行。', '把腳本寫入任務目錄並執行。', 'Write the script into the task folder and run it.')}
3. ${t('先给结论，再附数据与文件链接。', '先給結論，再附資料與檔案連結。', 'Give the conclusion, then data and links.')}
`

/**
 * The same chapters feed the PDF, the Word document and the slides, so an edit shows up in all
 * three.
 */
export const outlook = (t: Translate) => [
  {
    title: t('季度市场展望', '季度市場展望', 'Quarterly outlook'),
    lines: [
      t(
        '本季度市场波动率回落，趋势策略的仓位随之上升。',
        '本季市場波動率回落，趨勢策略的倉位隨之上升。',
        'Volatility fell.',
      ),
      t(
        '宽基 ETF 成交额环比增加 12%，资金集中在大盘品种。',
        '寬基 ETF 成交額按季增加 12%，資金集中在大型股。',
        'Turnover rose.',
      ),
    ],
  },
  {
    title: t('策略表现', '策略表現', 'Performance'),
    lines: [
      t('双均线信号在单边行情中贡献了大部分收益。', '雙均線訊號在單邊行情中貢獻了大部分收益。', 'Trends paid most.'),
      t('按波动率调仓后，最大回撤明显收窄。', '按波動率調倉後，最大回撤明顯收窄。', 'Sizing cut the drawdown.'),
    ],
  },
  {
    title: t('风险提示', '風險提示', 'Risks'),
    lines: [
      t('波动率骤升时，止损可能无法按预期价格成交。', '波動率驟升時，止損可能無法按預期價格成交。', 'Stops can slip.'),
      t('历史回测不代表未来表现。', '歷史回測不代表未來表現。', 'A backtest is no forecast.'),
    ],
  },
]
