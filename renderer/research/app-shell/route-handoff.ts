/** Forgets what the research content left behind for its next mount at the same route; so far it leaves nothing. */
export function resetRouteHandoff(): void {}
