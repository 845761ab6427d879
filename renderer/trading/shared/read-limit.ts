/** For reads that are repeated: one that hangs gives way to the next. */
export const READ_LIMIT = { timeout: 8000 }
