import type { Scenario } from './scripts'

export interface AgentInstructions {
  /** 2 is twice as fast. */
  speed?: number
  /** For the next questions, one each; without a script the question's words choose it. */
  plays?: Partial<Scenario>[]
}

/** Lets a test set the pace and the next answers of an edition's agents. */
export class AgentControl {
  speed = 1
  private readonly planned: Partial<Scenario>[] = []

  apply({ speed = this.speed, plays = [] }: AgentInstructions): void {
    this.speed = speed
    this.planned.push(...plays)
  }

  takePlanned = (): Partial<Scenario> | undefined => this.planned.shift()
}
