/** Validation of the login fields. A "problem" is the error message; an empty string means valid. */

export const onlyDigits = (text: string) => text.replace(/\D/g, '')

/** ASCII letters, digits and punctuation; no spaces. */
export const onlyPasswordCharacters = (text: string) => text.replace(/[^!-~]/g, '')

export function phoneProblem(phoneNumber: string, callingCode: string): string {
  if (!phoneNumber) return '请输入手机号码'
  if (callingCode === '+86' && !/^1[3-9]\d{9}$/.test(phoneNumber)) return '请输入正确格式的手机号码'
  return ''
}

export function codeProblem(code: string): string {
  if (!code) return '请输入验证码'
  return code.length === 6 ? '' : '请输入正确格式的验证码'
}

export function passwordProblem(password: string): string {
  if (!password) return '请输入密码'
  return password.length < 6 || password.length > 32 ? '密码长度必须在6-32位之间' : ''
}

const hasLetter = (text: string) => /[A-Za-z]/.test(text)
const hasDigit = (text: string) => /\d/.test(text)
const hasSign = (text: string) => /[^A-Za-z\d]/.test(text)

export function newPasswordProblem(password: string): string {
  if (!password) return '请输入密码'
  const kinds = [hasLetter, hasDigit, hasSign].filter((has) => has(password)).length
  if (password.length < 8 || kinds < 2) return '密码需8位以上，含英文、数字、符号中至少两项'
  return password.length > 32 ? '密码长度不超过32位' : ''
}

export function repeatedPasswordProblem(repeated: string, password: string): string {
  if (!repeated) return '请输入密码'
  return repeated === password ? '' : '两次密码输入不一致'
}

/** 0 to 3, one lit bar each. */
export function passwordStrength(password: string): number {
  if (password.length < 6) return 0
  const mixed = hasLetter(password) && hasDigit(password)
  if (password.length >= 10 && mixed && hasSign(password)) return 3
  return password.length >= 8 && mixed ? 2 : 1
}

export const STRENGTH_WORDS = ['', '弱', '中', '强']
