export interface UploadLimits {
  max_file_bytes: number
  max_batch_files: number
  max_batch_bytes: number
  max_parallel: number
  /** Most references and pending uploads in one message. */
  max_references: number
}

export interface UploadRequest {
  /** Idempotency key: creating an upload again with it returns the same record. */
  request_id: string
  name: string
  size: number
  media_type: string
}

export interface WorkspaceUpload {
  id: string
  status: 'pending' | 'failed' | 'saving' | 'ready'
  /** Present once the upload is ready. */
  reference?: { kind: 'file'; path: string }
}
