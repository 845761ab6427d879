import { renderUserMessageHtml } from '../markdown/render'
import { sideOf, type AgentChatMessage, type Side } from '../message'

/** One card. Cards are rebuilt on every change, so state about them is kept by key. */
export interface FlowSliceItem {
  kind: 'slice'
  key: string
  domKey: string
  title: string
  firstMessageIndex: number
  entries: { key: string; html: string; isError: boolean }[]
  loading: boolean
  /** No frame and no header. */
  hideChrome: boolean
  keepTransparentBorder: boolean
  titleClass?: string
  bodyClass?: string
  collapsible: boolean
  /** The turn and the pair id; "" without a pair id. */
  pairGroupKey: string
  turnIndex: number
  side: Side
}

interface FlowUserItem {
  kind: 'user'
  key: string
  html: string
  turnIndex: number
}

export interface ExecutionBoxItem {
  key: string
  turnIndex: number
  /** Counts only the turns that have a box. */
  displayIndex: number
  items: FlowSliceItem[]
}

interface Place {
  turnIndex: number
  side: Side
  /** Of the message in the list. */
  position: number
}

/** A plain, empty card unless `fields` say otherwise. */
function createFlowSlice(
  key: string,
  { turnIndex, side, position }: Place,
  fields: Partial<FlowSliceItem>,
): FlowSliceItem {
  return {
    kind: 'slice',
    key,
    domKey: key,
    title: '',
    firstMessageIndex: position,
    entries: [],
    loading: false,
    hideChrome: true,
    keepTransparentBorder: false,
    collapsible: false,
    pairGroupKey: '',
    turnIndex,
    side,
    ...fields,
  }
}

/** The empty card for a message, and the key of the message's entry in it. */
function cardFor({ msgType, content, log_pair_id: pairId }: AgentChatMessage, place: Place): [FlowSliceItem, string?] {
  const { turnIndex, side, position } = place
  if (!msgType && !content) return [createFlowSlice(`left-pending-${turnIndex}-${position}`, place, {})]
  if (msgType === 'analysis' && side === 'left') {
    const look = {
      title: '分析结果',
      titleClass: 'flow-slice-title-tag--analysis',
      hideChrome: false,
      keepTransparentBorder: true,
    }
    return [createFlowSlice(`analysis-${turnIndex}-${position}`, place, look), `analysis-entry-${position}`]
  }
  if (!pairId) {
    const look = { bodyClass: 'flow-slice_entry--no-pair', keepTransparentBorder: true }
    const entryKey = side === 'left' ? `plain-entry-${position}` : `right-plain-entry-${position}`
    return [createFlowSlice(`${side}-single-${turnIndex}-${position}`, place, look), entryKey]
  }
  const key = `${side}-slice-${turnIndex}-${pairId}`
  const look = { title: '智能体', hideChrome: false, collapsible: true, pairGroupKey: `${turnIndex}::${pairId}` }
  return [createFlowSlice(key, place, look), `${key}-entry-${position}`]
}

/** Sorts messages into the conversation column and the execution boxes. `cards` holds all cards as first seen. */
export function buildFlow(messages: readonly AgentChatMessage[], allMessagesOnLeft: boolean) {
  const leftDisplayItems: (FlowUserItem | FlowSliceItem)[] = []
  const boxes = new Map<number, ExecutionBoxItem>()
  const cards = new Map<string, FlowSliceItem>()

  function boxOf(turnIndex: number): ExecutionBoxItem {
    const box = boxes.get(turnIndex) ?? {
      key: `execution-box-${turnIndex}`,
      turnIndex,
      displayIndex: boxes.size + 1,
      items: [],
    }
    boxes.set(turnIndex, box)
    return box
  }

  for (const [position, message] of messages.entries()) {
    const { turnIndex, content } = message
    if (message.type === 'user') {
      leftDisplayItems.push({
        kind: 'user',
        key: `user-${turnIndex}-${position}`,
        html: renderUserMessageHtml(content),
        turnIndex,
      })
      continue
    }
    const side = allMessagesOnLeft ? 'left' : sideOf(message.view_effect)
    const [fresh, entryKey] = cardFor(message, { turnIndex, side, position })
    const card = cards.get(fresh.key) ?? fresh
    if (card === fresh) {
      cards.set(card.key, card)
      const column = side === 'left' ? leftDisplayItems : boxOf(turnIndex).items
      column.push(card)
    }
    if (card.pairGroupKey) card.title = message.agent_name?.trim() || card.title
    if (entryKey) card.entries.push({ key: entryKey, html: content, isError: message.msgType === 'error' })
    card.loading = !!message.loading
  }
  return { leftDisplayItems, executionBoxes: [...boxes.values()], cards: [...cards.values()] }
}

/** The pair groups that have a card on both sides. */
export function linkedPairGroups(cards: readonly FlowSliceItem[]): Set<string> {
  const groupsOn = (side: Side) => cards.filter((card) => card.side === side).map((card) => card.pairGroupKey)
  const onLeft = new Set(groupsOn('left'))
  return new Set(groupsOn('right').filter((group) => group && onLeft.has(group)))
}
