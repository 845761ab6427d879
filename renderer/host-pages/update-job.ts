import type { ProgressReport } from '@/common/bridge'

export const UNFINISHED = '更新未完成，请重试。'

const PHASES = ['downloading', 'extracting', 'merging', 'installing', 'done', 'error'] as const
export type JobPhase = (typeof PHASES)[number]

interface JobReport {
  phase: JobPhase
  /** Undefined when the report has no number. */
  percent: number | undefined
  message: string
}

export interface UpdateJob {
  subscribe(listener: (report: ProgressReport) => void): () => void
  run(): Promise<void>
  onReport(report: JobReport): void
  /** Aborted when the page is left; the job itself continues in the main process. */
  signal: AbortSignal
}

/** Runs one update of the main process: it has ended when its call has returned and its progress has reported the end. */
export async function runUpdateJob({ subscribe, run, onReport, signal }: UpdateJob): Promise<void> {
  let unsubscribe = () => {}
  const ended = new Promise<void>((resolve, reject) => {
    signal.addEventListener('abort', () => reject(new Error('更新页面已关闭')), { once: true })
    unsubscribe = subscribe((given) => {
      const report = readReport(given)
      if (!report || signal.aborted) return
      onReport(report)
      if (report.phase === 'done') resolve()
      if (report.phase === 'error') reject(new Error(report.message || UNFINISHED))
    })
  })
  try {
    await Promise.all([ended, run()])
  } finally {
    unsubscribe()
  }
}

/** Undefined for steps that the page does not show. */
function readReport(given: ProgressReport | undefined): JobReport | undefined {
  const phase = PHASES.find((known) => known === given?.phase)
  if (!given || !phase) return undefined
  const { percent, message } = given
  return {
    phase,
    percent: Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : undefined,
    message: typeof message === 'string' ? message : '',
  }
}
