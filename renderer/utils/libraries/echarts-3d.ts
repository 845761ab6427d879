/** The 3D extension, a lazy chunk of its own. The build removes its one use of eval: see tools/vite/no-eval-plugin.ts. */
import { Bar3DChart } from 'echarts-gl/charts'
import { Grid3DComponent } from 'echarts-gl/components'
import { VisualMapPiecewiseComponent } from 'echarts/components'
import { use } from 'echarts/core'

use([Bar3DChart, Grid3DComponent, VisualMapPiecewiseComponent])
