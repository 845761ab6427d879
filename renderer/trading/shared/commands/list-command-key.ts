type ListAction = 'start' | 'stop' | 'connect' | 'disconnect' | 'fill' | 'save' | 'delete'

/**
 * Names a command on a listed account or live strategy. That on all of them begins the names of those on each. The cockpit
 * starts and stops the same strategies, by the same names.
 */
export const listCommandKey = (action: ListAction, id: string | number | symbol) =>
  typeof id === 'symbol' ? `${action} listed` : `${action} listed ${id}`
