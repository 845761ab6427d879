let core: typeof import('./echarts-core') | undefined
let extension: object | undefined

/** Once loaded, resolves within the current task: a repeated `import()` would delay every redraw. */
export async function loadECharts({ threeDimensional = false } = {}) {
  core ??= await import('./echarts-core')
  if (threeDimensional) extension ??= await import('./echarts-3d')
  return core
}
