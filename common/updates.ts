/** The release record that the local backend answers, field names as it sends them. */
export interface VersionRecord {
  update_type: 'client_only' | 'server_only' | 'both'
  force_update: boolean | number
  latest_client_version: string
  latest_server_version: string
  min_supported_client_version?: string | null
  min_supported_server_version?: string | null
  release_date?: string | null
  release_notes: string[]
  client_download_url: Record<string, string>
  server_download_url: Record<string, string>
}

/** Which parts a release updates, and whether the user may go on without it. */
export interface UpdatePlan {
  client: boolean
  server: boolean
  required: boolean
  hasUpdate: boolean
}

/** A release record that the main process keeps for a page, with its marks. */
export interface OfferedVersion extends VersionRecord {
  _updatePlan?: UpdatePlan
  _fromStartup?: boolean
  _fromMain?: boolean
}

export interface VersionUpdateState {
  hasUpdate: boolean
  data: OfferedVersion | null
}
