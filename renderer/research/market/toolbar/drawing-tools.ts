import { Brush, Equal, Minus, MoveUpRight, SeparatorVertical, Tag, Type } from '@lucide/vue'
import type { Component } from 'vue'
import type { Label } from '../formats'

/** The chart library's overlays by name, in menu order. */
export const DRAWING_TOOLS: Record<string, { label: Label; icon: Component }> = {
  segment: { label: ['线段', '線段', 'Segment'], icon: Minus },
  straightLine: { label: ['直线', '直線', 'Line'], icon: Equal },
  rayLine: { label: ['射线', '射線', 'Ray'], icon: MoveUpRight },
  horizontalStraightLine: { label: ['水平线', '水平線', 'Horizontal line'], icon: Minus },
  verticalStraightLine: { label: ['垂直线', '垂直線', 'Vertical line'], icon: SeparatorVertical },
  priceChannelLine: { label: ['价格通道', '價格通道', 'Price channel'], icon: Equal },
  parallelStraightLine: { label: ['平行线', '平行線', 'Parallel line'], icon: Equal },
  fibonacciLine: { label: ['斐波那契线', '斐波那契線', 'Fibonacci'], icon: MoveUpRight },
  simpleAnnotation: { label: ['文字标注', '文字標註', 'Text note'], icon: Type },
  simpleTag: { label: ['标签', '標籤', 'Tag'], icon: Tag },
  brush: { label: ['画笔', '畫筆', 'Brush'], icon: Brush },
}
