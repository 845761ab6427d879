/** The saved factor version that a strategy uses. */
export interface FactorBinding {
  factor_id: string
  factor_version_id: string
}

/** The bound factor version, frozen with a backtest or a strategy version. */
export interface FactorVersionSnapshot extends Partial<FactorBinding> {
  factor_title?: string
  title?: string
  version?: number
  name?: string
  code_sha256?: string
}
