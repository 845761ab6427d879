import { computed, onScopeDispose, reactive, ref, type Ref } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import { authApi } from '../../auth/auth-api'

const WAIT_SECONDS = 60
const SEND_LIMIT_MS = 30_000
const NETWORK_TROUBLE = '网络异常,请稍后再试!'

export interface PassedCheck {
  uid: string
  code: string
  durationMs: number
}

export type SmsCodeRequest = ReturnType<typeof useSmsCode>

/** Requests an SMS code after the slider check, with a cooldown before the next one. */
export function useSmsCode(phone: {
  number: Ref<string>
  callingCode: Ref<string>
  validate: () => boolean | undefined
}) {
  const countdown = ref(0)
  const label = ref('获取验证码')
  const isVerifying = ref(false)
  const isSending = ref(false)
  let isLeft = false
  let timer: ReturnType<typeof setInterval> | undefined

  function startCountdown() {
    if (isLeft) return
    countdown.value = WAIT_SECONDS
    timer = setInterval(() => {
      label.value = `${countdown.value}秒`
      countdown.value -= 1
      if (countdown.value > 0) return
      clearInterval(timer)
      label.value = '重新获取'
    }, 1000)
  }

  function begin() {
    if (!isSending.value && phone.validate() && countdown.value === 0) isVerifying.value = true
  }

  function cancel() {
    isVerifying.value = false
  }

  async function send({ uid, code, durationMs }: PassedCheck) {
    isVerifying.value = false
    if (isSending.value || countdown.value > 0) return
    isSending.value = true
    const callingCode = phone.callingCode.value
    const phoneNumber = phone.number.value
    try {
      const request = {
        countryCode: callingCode.replace('+', ''),
        phoneNumber,
        type: 'LOGIN_REGISTER',
        uid,
        captcha: code,
        durationMs,
      }
      const response = await authApi.getSMSVerifyCode(request, { timeout: SEND_LIMIT_MS })
      if (Number(response.code) === 200) {
        toast.success(`短信验证码已成功发送至 ${callingCode}-${phoneNumber}`)
        startCountdown()
      } else {
        toast.error(response.message || NETWORK_TROUBLE)
      }
    } catch (error) {
      toast.error((error as Error).message || NETWORK_TROUBLE)
    } finally {
      isSending.value = false
    }
  }

  onScopeDispose(() => {
    isLeft = true
    clearInterval(timer)
  })

  return reactive({
    label: computed(() => (isSending.value ? '发送中…' : label.value)),
    isWaiting: computed(() => isSending.value || countdown.value > 0),
    isVerifying,
    begin,
    cancel,
    send,
  })
}
