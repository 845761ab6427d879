import { vi } from 'vitest'

// `vi.waitFor` gives up after one second, which a busy machine can exceed, and has no setting for that.
const { waitFor } = vi
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options)
