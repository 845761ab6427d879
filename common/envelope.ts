/** The response body of the local backend, the product web site and the account service. Callers check `code`. */
export interface ApiEnvelope<T = unknown> {
  code: number | string
  message?: string
  data?: T
}
