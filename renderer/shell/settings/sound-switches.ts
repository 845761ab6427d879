/*
 * Keeps the sound switches in local storage as the texts `true` and `false`, matched by their
 * position in the list; a missing entry reads as off.
 */
import { STORAGE_KEYS } from '@/common/storage-keys'

export const SOUND_SWITCHES = [
  { id: 1, text: '账号连接断开声音提示', key: STORAGE_KEYS.accountSound },
  { id: 2, text: '实盘运行中断声音提示', key: STORAGE_KEYS.strategySound },
] as const

export const readSoundSwitches = () => SOUND_SWITCHES.map(({ key }) => localStorage.getItem(key) === 'true')

export function storeSoundSwitches(on: readonly boolean[]): void {
  SOUND_SWITCHES.forEach(({ key }, at) => localStorage.setItem(key, String(on[at])))
}
