const WORKSPACE_PATHS = 'application/yune-workspace'

export const writeDraggedPaths = (transfer: DataTransfer | null, paths: readonly string[]): void =>
  transfer?.setData(WORKSPACE_PATHS, JSON.stringify(paths))

/** Empty for anything that is not a drag of workspace entries. */
export function readDraggedPaths(transfer: DataTransfer | null): string[] {
  try {
    const paths: unknown = JSON.parse(transfer?.getData(WORKSPACE_PATHS) || '[]')
    return Array.isArray(paths) && paths.every((path) => typeof path === 'string') ? paths : []
  } catch {
    // Another program may drop anything.
    return []
  }
}
