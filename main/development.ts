/** Development mode: the backend runs by itself, pages may come from a development page server. */
export function developmentFrom(env: Record<string, string | undefined>): {
  devMode: boolean
  devServerUrl: string | undefined
} {
  const devMode = env.CORVANE_MODE === 'development'
  return { devMode, devServerUrl: (devMode && env.DEV_SERVER_URL?.trim().replace(/\/$/, '')) || undefined }
}
