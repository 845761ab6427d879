/** A client that wants to be started again ends with this code, and the tool that runs it starts the next. */
export const RELAUNCH_CODE = 75
