import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'

export interface User {
  id: number
  countryCode: string
  phone: string
  username: string
  /** MD5 hex digest, the only form in which passwords reach the service. */
  password?: string
  readNotices: number[]
}

export const DEMO_LOGIN = { countryCode: '86', phone: '13900000037', code: '246810', password: 'corvane2026' }

export const md5Hex = (text: string) => createHash('md5').update(text).digest('hex')

/** Registered users, kept in a file when one is given, so that a registration outlives the simulator. */
export class Users {
  private readonly users: User[]

  constructor(private readonly file?: string) {
    this.users = readUsers(file) ?? [
      {
        id: 10037,
        countryCode: DEMO_LOGIN.countryCode,
        phone: DEMO_LOGIN.phone,
        username: '林越',
        password: md5Hex(DEMO_LOGIN.password),
        readNotices: [],
      },
    ]
  }

  find(countryCode: string, phone: string): User | undefined {
    return this.users.find((user) => user.countryCode === countryCode && user.phone === phone)
  }

  create(countryCode: string, phone: string): User {
    const id = Math.max(...this.users.map((user) => user.id)) + 1
    const user: User = { id, countryCode, phone, username: '', readNotices: [] }
    this.users.push(user)
    this.save()
    return user
  }

  /** The same user always gets the same token, so a saved login stays valid when the simulator restarts. */
  token(user: User): string {
    return `${user.id}.${md5Hex(`${user.id}/${user.countryCode}/${user.phone}`)}`
  }

  byToken(token: string | undefined): User | undefined {
    return token ? this.users.find((user) => this.token(user) === token) : undefined
  }

  save(): void {
    if (this.file) writeFileSync(this.file, JSON.stringify(this.users, null, 2))
  }
}

function readUsers(file: string | undefined): User[] | undefined {
  if (!file) return undefined
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as User[]
  } catch {
    // The first start has no file yet.
    return undefined
  }
}
