/**
 * Describes a user by an id and an optional name.
 */
export interface ResearchUser {
  id: string | number
  username?: string
}
