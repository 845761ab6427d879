export { withBenchPage, withClient } from './environments'
export {
  countFrames,
  countMutations,
  frameCosts,
  frameTimes,
  liveObjects,
  mainThreadCost,
  scriptsLoadedKiB,
} from './measure'
export { median, report } from './report'
