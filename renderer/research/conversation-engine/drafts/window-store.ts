/**
 * Strings that survive a reload. Memory is read first, so values still last for the page's lifetime when session
 * storage fails; that is why its errors are ignored.
 */
class WindowStore {
  private readonly memory = new Map<string, string>()

  read(key: string): string | undefined {
    return this.memory.get(key) ?? attempt(() => sessionStorage.getItem(key)) ?? undefined
  }

  write(key: string, text: string): void {
    this.memory.set(key, text)
    attempt(() => sessionStorage.setItem(key, text))
  }

  remove(key: string): void {
    this.memory.delete(key)
    attempt(() => sessionStorage.removeItem(key))
  }

  keys(prefix: string): string[] {
    const stored = attempt(() => Array.from({ length: sessionStorage.length }, (_, at) => sessionStorage.key(at) ?? ''))
    return [...new Set([...this.memory.keys(), ...(stored ?? [])])].filter((key) => key.startsWith(prefix))
  }

  removeAll(prefix: string): void {
    for (const key of this.keys(prefix)) this.remove(key)
  }

  readJson(key: string): unknown {
    const text = this.read(key)
    return text === undefined ? undefined : attempt(() => JSON.parse(text) as unknown)
  }

  writeJson(key: string, value: unknown): void {
    this.write(key, JSON.stringify(value))
  }
}

function attempt<T>(access: () => T): T | undefined {
  try {
    return access()
  } catch {
    return undefined
  }
}

export const windowStore = new WindowStore()
