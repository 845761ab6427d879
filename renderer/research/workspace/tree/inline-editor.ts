export interface InlineEditorState {
  kind: 'create_file' | 'create_directory' | 'rename'
  /** The entry being renamed. */
  path?: string
  /** The directory that receives the new entry, or that holds the renamed one. */
  parent: string
  name: string
  busy: boolean
  error: string
  /** The requests have been built: the name is fixed, and a submit resumes them. */
  frozen: boolean
}
