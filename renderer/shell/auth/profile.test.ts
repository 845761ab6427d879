/*
 * Checks the name, phone line and labelled values that `profileOf` derives from full, partial and
 * empty account records.
 */
import { expect, test } from 'vitest'
import { profileOf } from './profile'

// The empty country in the second row leaves no separator before the city. The third row has no
// name or phone but is not empty, hence 未设置昵称 instead of a dash.
test.each([
  [{ id: 7, username: '林知远', phone: '138', countryCode: '86' }, ['林知远', '+86 138', '7', '林知远', '—']],
  [{ phone: '138', city: '上海', country: '' }, ['138', '138', '—', '—', '上海']],
  [{ countryCode: '86', country: '中国', city: '上海' }, ['未设置昵称', '—', '—', '—', '中国 · 上海']],
  [{}, ['—', '—', '—', '—', '—']],
])('the personal centre shows %o as %o', (user, [name, phone, id, nickname, region]) => {
  const profile = profileOf(user)
  expect({ name: profile.name, phone: profile.phone }).toEqual({ name, phone })
  expect(Object.fromEntries(profile.values)).toEqual({
    '用户 ID': id,
    昵称: nickname,
    手机号: phone,
    职业: '—',
    所在地区: region,
    个人简介: '—',
  })
})
