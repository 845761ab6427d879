/** For reads that others wait for, the next of a repeated one or a page's buttons: one that hangs gives up. */
export const READ_LIMIT = { timeout: 8000 }
