/** A request that the service turns down; the code tells the client which sentence to show. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    readonly error_code: string,
  ) {
    super(error_code)
  }
}

export const conflict = (code: string) => new Refusal(409, code)
export const missing = (code: string) => new Refusal(404, code)
