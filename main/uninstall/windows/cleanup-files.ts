export type CleanupFiles = ReturnType<typeof cleanupFilesIn>

/** The content of "result.json", which the worker rewrites at each state. */
export interface CleanupResult {
  state: 'ready' | 'cleaning' | 'completed' | 'failed'
  message: string
  time: string
}

/** The files through which the client and the cleanup worker communicate. */
export function cleanupFilesIn(workDir: string, join: (folder: string, name: string) => string) {
  return {
    workDir,
    scriptPath: join(workDir, 'cleanup.ps1'),
    launcherPath: join(workDir, 'launch.ps1'),
    launcherLogPath: join(workDir, 'launch.log'),
    logPath: join(workDir, 'cleanup.log'),
    errorLogPath: join(workDir, 'cleanup-error.log'),
    resultPath: join(workDir, 'result.json'),
    /** Written by the worker: it has checked its targets and waits for the client to exit. */
    readyPath: join(workDir, 'ready'),
    /** Written by the client: it saw the worker ready in time. Without this file nothing is deleted. */
    authorizedPath: join(workDir, 'authorized'),
    /** Written by the client: it gave up. */
    cancelledPath: join(workDir, 'cancelled'),
  }
}
