/*
 * Answers the account requests of a client from the user store that it is given. An SMS request
 * must name a captcha challenge fetched before, while the logins by code compare with one fixed
 * demo code. Each login hands out a token, and `/user/info` turns the token in the authorization
 * header back into a user. That route is the only one here that sets an HTTP error status itself.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { createService, type Log } from '../service'
import { DEMO_LOGIN, type User, type Users } from '../users'

const success = (data: unknown = null) => ({ code: 200, message: '操作成功', data })
/** Invalid input is reported in the envelope: an HTTP status other than 200 would sign the client out or read as "no network". */
const failure = (code: number, message: string) => ({ code, message, data: null })

interface SmsRequest {
  countryCode: string
  phoneNumber: string
  uid: string
  captcha: string
  durationMs: number
}

interface PhoneLogin {
  countryCode: string
  phoneNumber: string
  code: string
}

/** The account service: SMS codes, logins, registration and the user record. */
export async function createAccountService(users: Users, log: Log): Promise<FastifyInstance> {
  const service = await createService()
  // Captcha codes by challenge id, kept in memory for this service instance. An entry goes with
  // the first SMS request that names it.
  const challenges = new Map<string, string>()

  service.get('/login/slideCaptcha', async () => {
    const challengeId = randomUUID()
    const verificationCode = randomBytes(8).toString('hex')
    challenges.set(challengeId, verificationCode)
    return success({ challengeId, verificationCode })
  })

  service.post('/sms/send', async (request) => {
    const { countryCode, phoneNumber, uid, captcha, durationMs } = request.body as SmsRequest
    const passed = uid && challenges.get(uid) === captcha && durationMs > 0
    // Removed whatever the outcome, so a challenge serves one attempt: after a wrong captcha the
    // client has to fetch a new one.
    challenges.delete(uid)
    if (!passed) return failure(4003, '安全验证已失效，请重新验证')
    log(`短信验证码 +${countryCode} ${phoneNumber}：${DEMO_LOGIN.code}`)
    return success()
  })

  service.post('/login/loginByPhone', async (request) => {
    const { countryCode, phoneNumber, code } = request.body as PhoneLogin
    if (code !== DEMO_LOGIN.code) return failure(4001, '验证码错误或已过期')
    // An unknown number gets its user here, so a first login needs no registration.
    const user = users.find(countryCode, phoneNumber) ?? users.create(countryCode, phoneNumber)
    return success({ token: users.token(user) })
  })

  service.post('/login/pw', async (request) => {
    const { countryCode, phone, password } = request.body as { countryCode: string; phone: string; password: string }
    const user = users.find(countryCode, phone)
    if (!user) return failure(4004, '该手机号尚未注册')
    // The first check matters for a user without a password: if the request left it out as well,
    // two undefined values would count as equal.
    if (!user.password || user.password !== password) return failure(4002, '手机号或密码错误')
    // The token itself is the data here, while the phone login and the registration wrap it in an
    // object.
    return success(users.token(user))
  })

  service.post('/login/registerByPhone', async (request) => {
    const { countryCode, phoneNumber, code, password } = request.body as PhoneLogin & { password: string }
    if (code !== DEMO_LOGIN.code) return failure(4001, '验证码错误或已过期')
    // Kept apart from `user`, because `isNewUser` must tell how things stood before the creation.
    // A known number keeps its user and takes the new password.
    const known = users.find(countryCode, phoneNumber)
    const user = known ?? users.create(countryCode, phoneNumber)
    user.password = password
    users.save()
    return success({ token: users.token(user), isNewUser: !known })
  })

  service.get('/user/info', async (request, reply) => {
    const user = users.byToken(request.headers.authorization)
    return user ? success(userInfo(user)) : reply.code(401).send(failure(401, '登录已失效，请重新登录'))
  })

  return service
}

/**
 * Picks the fields by name, so the password stays out of the answer. Users other than the demo one
 * get empty strings rather than missing fields, which gives every record the same shape.
 */
function userInfo({ id, username, phone, countryCode }: User) {
  const profile =
    phone === DEMO_LOGIN.phone
      ? {
          occupation: '私募基金经理',
          country: '中国',
          province: '上海市',
          city: '浦东新区',
          intro: '专注有色与黑色产业链。',
        }
      : { occupation: '', country: '', province: '', city: '', intro: '' }
  return { id, username, phone, countryCode, image: '', ...profile }
}
