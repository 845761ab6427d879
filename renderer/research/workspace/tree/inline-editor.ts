export interface InlineEditorState {
  kind: 'create_file' | 'create_directory' | 'rename'
  /** The entry being renamed. */
  path?: string
  /** The directory that receives the new entry, or that holds the renamed one. */
  parent: string
  name: string
  busy: boolean
  error: string
  /** A request with this name may have been carried out: the name is fixed, and a submit resumes it. */
  frozen: boolean
}
