export { withBenchPage, withClient, type BenchPage } from './environments'
export { countMutations, frameTimes, liveObjects, mainThreadCost, scriptsLoadedKiB } from './measure'
export { median, report } from './report'
