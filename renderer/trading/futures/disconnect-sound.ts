import { STORAGE_KEYS } from '@/common/storage-keys'
import soundUrl from './disconnect.wav'

const SWITCHES = {
  account: { key: STORAGE_KEYS.accountSound, played: '账号断开连接声音提示已播放' },
  firmoffer: { key: STORAGE_KEYS.strategySound, played: '实盘结束声音提示已播放' },
}

/** Plays the sound for a disconnect or stop if the user has enabled it. Returns whether it plays. */
export async function playDisconnectSound(kind: keyof typeof SWITCHES): Promise<boolean> {
  const { key, played } = SWITCHES[kind]
  if (localStorage.getItem(key) !== 'true') return false
  try {
    const sound = new Audio(soundUrl)
    sound.volume = 0.5
    await sound.play()
    console.info(played)
    return true
  } catch {
    // Having no audio device must not block the command.
    return false
  }
}
