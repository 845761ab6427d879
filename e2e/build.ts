import { buildStale } from '@/tools/build.js'

/** Journeys run what a user runs: the built client. */
export default () => buildStale()
