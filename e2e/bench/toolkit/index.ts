export { withBenchPage, withClient } from './environments'
export {
  countFrames,
  countMutations,
  frameCosts,
  frameTimes,
  liveObjects,
  longestTaskMs,
  mainThreadCost,
  scriptsLoadedKiB,
} from './measure'
export { median, report } from './report'
