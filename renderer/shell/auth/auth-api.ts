import { settings } from '@/renderer/utils/settings'
import { httpGet, httpPost } from '../http'
import type { UserInfo } from './stored-login'

export interface SlideChallenge {
  challengeId: string
  verificationCode: string
}

const at = (path: string) => `${settings.accountServiceOrigin}${path}`

/** The account service. Success is code 200, as number or text. */
export const authApi = {
  getSlideVerifyCode: () => httpGet<SlideChallenge>(at('/login/slideCaptcha')),
  getSMSVerifyCode: (body: object) => httpPost(at('/sms/send'), body),
  smsLogin: (body: object) => httpPost<{ token: string }>(at('/login/loginByPhone'), body),
  passwordLogin: (body: object) => httpPost<string>(at('/login/pw'), body),
  smsRegister: (body: object) => httpPost<{ token: string; isNewUser: boolean }>(at('/login/registerByPhone'), body),
  getUserInfo: () => httpGet<UserInfo>(at('/user/info')),
}
