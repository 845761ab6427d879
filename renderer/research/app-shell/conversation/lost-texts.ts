import { watch } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { takeLostAnswers } from '@/renderer/research/conversation-view/questions/unsent-answers'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { editableText } from './page-rules'

export interface MessageEdit {
  editing: ConversationMessage | null
  editText: string
}

/** Keeps what was being written where somebody has gone on elsewhere, such as on another computer. */
export function keepLostTexts(
  conversation: ConversationSession,
  openEdit: () => MessageEdit,
  endEdit: () => void,
): void {
  const { t } = useI18n()

  /** Sent again, the message has left the conversation; its row has taken the edit along. */
  const isEditLost = () => {
    const { editing } = openEdit()
    const { session, loading, hasNewer, messages } = conversation
    return (
      editing !== null && session !== null && !loading && !hasNewer && !messages.some(({ id }) => id === editing.id)
    )
  }
  watch(isEditLost, (isLost) => {
    if (!isLost) return
    const { editing, editText } = openEdit()
    const text = editText.trim()
    endEdit()
    // The response to this edit may have been lost.
    const isSent = conversation.messages.some(({ content }) => content === text)
    if (isSent || text === '' || text === editableText(editing!).trim()) return
    conversation.keepText(
      text,
      t(
        '正在编辑的消息已在别处重新发送，你的修改已保留。',
        '正在編輯的訊息已在別處重新傳送，你的修改已保留。',
        'The message that you were editing was sent again elsewhere. Your changes have been kept.',
      ),
    )
  })

  watch(
    () => conversation.inputs,
    (inputs) => {
      const { session } = conversation
      const text = session && takeLostAnswers(session.id, inputs)
      if (!text) return
      conversation.keepText(
        text,
        t(
          '这个问题已在别处回答或已结束，你输入的内容已保留。',
          '這個問題已在別處回答或已結束，你輸入的內容已保留。',
          'The question was answered elsewhere or has ended. What you typed has been kept.',
        ),
      )
    },
  )
}
