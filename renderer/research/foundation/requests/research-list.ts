import { useListState } from '@/renderer/utils/use-list-state'
import { resolveErrorMessage } from '../errors/resolve'
import { readToken } from './core'

/** Call before a request; the check it returns fails once another user has signed in. */
function sameSignIn(): () => boolean {
  const token = readToken()
  return () => readToken() === token
}

/** The list state of the research pages. */
export const useResearchList = <Data>(
  empty: Data,
  reasonOf: (error: unknown) => string = (error) => resolveErrorMessage(error),
) => useListState(empty, reasonOf, sameSignIn)
