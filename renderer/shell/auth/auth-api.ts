/*
 * Wraps the account service's endpoints: two helpers put the configured origin before the path,
 * send through the shared HTTP functions and turn the reply into an envelope, whose code the
 * caller still has to check.
 */
import { settings } from '@/renderer/utils/settings'
import { toEnvelope } from '../envelope'
import { httpGet, httpPost, type RequestOptions } from '../http'
import type { UserInfo } from './stored-login'

export interface SlideChallenge {
  challengeId: string
  verificationCode: string
}

const get = <Data>(path: string, options?: RequestOptions) =>
  httpGet<Data>(settings.accountServiceOrigin + path, undefined, options).then(toEnvelope)
/**
 * `Data` is only a compile-time claim; `readUserInfo`, for one, checks the data itself before
 * storing it.
 */
const post = <Data>(path: string, body: object, options?: RequestOptions) =>
  httpPost<Data>(settings.accountServiceOrigin + path, body, options).then(toEnvelope)

/** The account service. Success is code 200, as number or string. */
export const authApi = {
  getSlideVerifyCode: (options?: RequestOptions) => get<SlideChallenge>('/login/slideCaptcha', options),
  getSMSVerifyCode: (body: object, options?: RequestOptions) => post('/sms/send', body, options),
  smsLogin: (body: object) => post<{ token: string }>('/login/loginByPhone', body),
  // The data is typed as a bare string here, but as an object with a token in both phone calls.
  passwordLogin: (body: object) => post<string>('/login/pw', body),
  smsRegister: (body: object) => post<{ token: string; isNewUser: boolean }>('/login/registerByPhone', body),
  getUserInfo: (options?: RequestOptions) => get<UserInfo>('/user/info', options),
}
