import { expect, test } from 'vitest'
import { findCountryCodes } from './controls/country-codes'
import {
  newPasswordProblem,
  onlyDigits,
  onlyPasswordCharacters,
  passwordProblem,
  passwordStrength,
  phoneProblem,
  repeatedPasswordProblem,
} from './field-rules'

test('the fields strip disallowed characters and keep the rest in order', () => {
  expect(onlyDigits(' 138-1234 ab0086１')).toBe('13812340086')
  expect(onlyPasswordCharacters(' pä期ss\tw`ord"~1 ')).toBe('pssw`ord"~1')
})

test.each([
  ['', '+852', '请输入手机号码'],
  ['5', '+852', ''],
  ['13812340086', '+86', ''],
  ['19912340086', '+86', ''],
  ['12812340086', '+86', '请输入正确格式的手机号码'],
  ['138123400861', '+86', '请输入正确格式的手机号码'],
])('phone number %j with %s: %j', (number, callingCode, problem) =>
  expect(phoneProblem(number, callingCode)).toBe(problem),
)

test.each([
  ['abcde', '密码长度必须在6-32位之间', '密码需8位以上，含英文、数字、符号中至少两项', 0],
  ['abc123', '', '密码需8位以上，含英文、数字、符号中至少两项', 1],
  ['abcdefghij', '', '密码需8位以上，含英文、数字、符号中至少两项', 1],
  ['1234567!', '', '', 1],
  ['abcd1234', '', '', 2],
  ['abcd12345!', '', '', 3],
])('password %j', (password, atLogin, asNew, strength) => {
  expect(passwordProblem(password)).toBe(atLogin)
  expect(newPasswordProblem(password)).toBe(asNew)
  expect(passwordStrength(password)).toBe(strength)
})

test('a repeated password must be the same', () => {
  expect(repeatedPasswordProblem('', 'abcd1234')).toBe('请输入密码')
  expect(repeatedPasswordProblem('abcd123', 'abcd1234')).toBe('两次密码输入不一致')
  expect(repeatedPasswordProblem('abcd1234', 'abcd1234')).toBe('')
})

test.each([
  ['香港', ['中国香港']],
  [' +86', ['中国']],
  ['united s', ['美国']],
  ['cn', ['中国']],
])('calling codes are found by %j', (query, names) =>
  expect(findCountryCodes(query).map(({ name }) => name)).toEqual(names),
)
