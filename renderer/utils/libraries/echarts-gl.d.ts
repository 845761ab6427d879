// The package ships no types.
declare module 'echarts-gl/charts' {
  export const Bar3DChart: typeof import('echarts/charts').BarChart
}

declare module 'echarts-gl/components' {
  export const Grid3DComponent: typeof import('echarts/components').GridComponent
}
