import { playFor, type Play } from './scripts'

/** `POST /simulator/research/<edition>/chat` tells the agents of an edition what to do next, and how fast. */
export interface Instructions {
  /** Twice as fast with 2. */
  speed?: number
  /** For the next questions, one each; without a script the question's words choose it. */
  plays?: Partial<Play>[]
}

export class Direction {
  speed = 1
  private plays: Partial<Play>[] = []

  constructor(private readonly answer: (question: string) => string) {}

  follow({ speed = this.speed, plays = [] }: Instructions): void {
    this.speed = speed
    this.plays.push(...plays)
  }

  playFor(question: string): Play {
    return { ...playFor(question, this.answer), ...this.plays.shift() }
  }
}
