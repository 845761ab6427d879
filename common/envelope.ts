/** What the local backend, the product web site and the account service answer. Each caller judges `code` itself. */
export interface ApiEnvelope<T = unknown> {
  code: number | string
  message?: string
  data?: T
}
