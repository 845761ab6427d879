/*
 * Turns an account record into display text for the personal centre, putting a dash wherever a
 * value is missing.
 */
import { isUserKnown, type UserInfo } from './stored-login'

const MISSING = '—'

function phoneLine({ phone, countryCode }: UserInfo): string {
  // A country code without a number counts as no phone at all.
  if (!phone) return MISSING
  return countryCode ? `+${countryCode} ${phone}` : phone
}

/** The account record as the personal centre shows it. */
export function profileOf(user: UserInfo) {
  const phone = phoneLine(user)
  const region = [user.country, user.province, user.city].filter(Boolean).join(' · ')
  const values: [label: string, value: unknown][] = [
    ['用户 ID', user.id],
    ['昵称', user.username],
    ['手机号', phone],
    ['职业', user.occupation],
    ['所在地区', region],
    ['个人简介', user.intro],
  ]
  // Only null, undefined and the empty string become a dash, so an id of 0 would show as "0". The
  // name falls back from username to the bare phone, without its country code.
  return {
    name: user.username || user.phone || (isUserKnown(user) ? '未设置昵称' : MISSING),
    phone,
    values: values.map(([label, value]) => [label, value == null || value === '' ? MISSING : String(value)] as const),
  }
}
