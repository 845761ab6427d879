/**
 * Loads the chart library on demand, waiting for the 3D module too if asked.
 */
export async function loadECharts({ threeDimensional = false } = {}) {
  const [library] = await Promise.all([import('./echarts-core'), threeDimensional && import('./echarts-3d')])
  return library
}
