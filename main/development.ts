/**
 * Development mode: the backend runs separately, and pages may come from a development server. A packaged client
 * ignores both variables, which would hand the bridge to any URL.
 */
export function developmentFrom(
  env: Record<string, string | undefined>,
  packaged: boolean,
): { devMode: boolean; devServerUrl: string | undefined } {
  const devMode = !packaged && env.CORVANE_MODE === 'development'
  return { devMode, devServerUrl: (devMode && env.DEV_SERVER_URL?.trim().replace(/\/$/, '')) || undefined }
}

/** Lets the pages accept the one certificate of the simulated quote feeds. A packaged client trusts none. */
export function trustSimulator(
  app: { packaged: boolean; setEngineSwitch(name: string, value: string): void },
  env: Record<string, string | undefined>,
): void {
  if (app.packaged || !env.CORVANE_TRUSTED_KEY) return
  app.setEngineSwitch('ignore-certificate-errors-spki-list', env.CORVANE_TRUSTED_KEY)
}
