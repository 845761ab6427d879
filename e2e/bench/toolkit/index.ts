export { withBenchPage, withClient, type BenchPage } from './environments'
export { countMutations, frameCosts, frameTimes, liveObjects, mainThreadCost, scriptsLoadedKiB } from './measure'
export { median, report } from './report'
