/*
 * Holds the wording of the share dialog and its poster for both kinds of run. It is plain data,
 * looked up by run kind, so the code that prepares and downloads a share needs no texts of its own
 * for these cases.
 */
import type { TextTriple } from '@/renderer/research/results/records/text'
import type { RunKind } from '../run/run-api'

interface ShareTexts {
  /**
   * Simplified Chinese, Traditional Chinese and English, in this order. The plain string fields
   * have Simplified Chinese only.
   */
  title: TextTriple
  exposure: TextTriple
  /**
   * Replaces the general failure text when the server answers the creation of a share with status
   * 409.
   */
  notReady: string
  chartFailed: string
  /**
   * The name under which the poster is saved; its extension has to match the PNG that is drawn.
   */
  fileName: string
  qrAlt: string
  qrHeading: string
  qrContents: string
  disclaimer: string
  /** The poster's second row: metric keys with their notes. */
  details: Record<string, string>
}

/**
 * Shared by both kinds. None of these keys occurs in the details below, so no metric is listed
 * twice.
 */
export const HEADLINE_METRICS = ['total_return', 'annual_return', 'max_drawdown', 'sharpe']

/**
 * Typed by run kind, so a new kind does not compile until it has its texts.
 */
export const SHARE_TEXTS: Record<RunKind, ShareTexts> = {
  factor: {
    title: ['分享因子分析', '分享因子分析', 'Share factor analysis'],
    exposure: [
      '链接和二维码会公开这次分析的分组收益、指标、最新因子值与图表，请确认不含敏感信息。',
      '連結和 QR Code 會公開這次分析的分組收益、指標、最新因子值與圖表，請確認不含敏感資訊。',
      'The link and QR code expose this analysis’s group returns, metrics, latest values, and charts. Check that nothing sensitive is included.',
    ],
    notReady: '分析结果尚未准备好，请稍后重试。',
    chartFailed: '图表未加载，请重新打开分享弹窗。',
    fileName: 'yune-factor.png',
    qrAlt: '因子分析结果二维码',
    qrHeading: '扫码查看完整因子分析',
    qrContents: '分组收益、核心指标、最新因子值、分组收益表与 IC 图表',
    disclaimer: '以上为历史因子分析结果，不构成任何投资建议',
    details: {
      IC_mean: '「全区间均值」',
      Rank_IC: '「秩相关」',
      IC_IR: '「IC 均值／标准差」',
      IC_std: '「IC 波动幅度」',
      t_stat: '「IC 均值显著性」',
      monotonicity: '「分组收益趋势」',
    },
  },
  strategy: {
    title: ['分享回测结果', '分享回測結果', 'Share backtest result'],
    exposure: [
      '链接和二维码会公开这份回测的曲线、指标、成交记录与策略日志，请确认不含敏感信息。',
      '連結和 QR Code 會公開這份回測的曲線、指標、成交紀錄與策略日誌，請確認不含敏感資訊。',
      'The link and QR code expose this backtest’s chart, metrics, trades, and strategy logs. Check that nothing sensitive is included.',
    ],
    notReady: '回测结果尚未准备好，请稍后重试。',
    chartFailed: '曲线未加载，请重新打开分享弹窗。',
    fileName: 'yune-backtest.png',
    qrAlt: '回测结果二维码',
    qrHeading: '扫码查看完整回测',
    qrContents: '回测曲线、指标、成交记录与策略日志',
    disclaimer: '以上为历史回测结果，不代表未来收益，也不构成任何投资建议',
    details: {
      final_equity: '「含累计盈亏」',
      trade_count: '「买卖成交记录」',
      benchmark_return: '「基准同期累计」',
      benchmark_return_year: '「按年折算」',
      sortino: '「按下行风险调整」',
      kama_ratio: '「年化收益／最大回撤」',
    },
  },
}
