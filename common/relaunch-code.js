/** The exit code by which a client asks the tool that runs it for a restart. */
export const RELAUNCH_CODE = 75
