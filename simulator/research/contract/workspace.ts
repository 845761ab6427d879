/*
 * Describes, as JSON schemas, what each workspace and sandbox request may carry in its query or
 * body. The shapes that several routes share, and the two whose fields depend on another field,
 * are built first, then placed in one table keyed by method and path pattern. Records reject
 * fields they don't name, so a new request field has to be added here too.
 */
import {
  among,
  anyText,
  depending,
  digits,
  flag,
  having,
  listOf,
  orNull,
  record,
  text,
  uuid,
  whole,
  without,
  type RequestShapes,
} from './shapes'

/**
 * Both fields are required. Query values arrive as text, so limit is a string of digits: "20"
 * matches, "-1" does not.
 */
const search = { query: record({ q: anyText, limit: digits }) }
const oneFile = { query: record({ path: text }) }
const paths = { body: record({ paths: listOf(text, { minItems: 1 }) }) }

/**
 * The operator decides whether value must be there: { column: 0, operator: "equals" } fails for
 * lack of a value, and { column: 0, operator: "blank", value: "x" } fails for having one.
 */
const filter = depending(
  record(
    { column: whole(), operator: among(['contains', 'equals', 'startsWith', 'blank', 'notBlank']) },
    { value: text },
  ),
  'operator',
  {
    contains: having('value'),
    equals: having('value'),
    startsWith: having('value'),
    blank: without('value'),
    notBlank: without('value'),
  },
)

/**
 * Each action narrows the optional fields. Spreading having and without into one rule works
 * because one sets required and the other properties; two calls of without would overwrite each
 * other, so its fields go into a single call. Only delete may carry confirmation_token, and it may
 * also omit it.
 */
const operation = depending(
  record(
    { action: among(['create_file', 'create_directory', 'delete', 'copy', 'relocate']), path: text, request_id: uuid },
    { target_path: text, content: among(['']), confirmation_token: text },
  ),
  'action',
  {
    create_file: { ...having('content'), ...without('target_path', 'confirmation_token') },
    create_directory: without('target_path', 'content', 'confirmation_token'),
    delete: without('target_path', 'content'),
    copy: { ...having('target_path'), ...without('content', 'confirmation_token') },
    relocate: { ...having('target_path'), ...without('content', 'confirmation_token') },
  },
)

export const workspaceRequests: RequestShapes = {
  'GET /workspace/tree': { query: record({ path: anyText, offset: digits, limit: digits }) },
  'GET /workspace/search': search,
  'GET /workspace/skills/search': search,
  'POST /workspace/tree/revisions': { body: record({ paths: listOf(anyText, { minItems: 1 }) }) },
  'POST /workspace/files/revisions': paths,
  'GET /workspace/files/content': oneFile,
  'PUT /workspace/files/content': {
    body: record({ path: text, content: anyText, base_etag: text, request_id: uuid }),
  },
  'POST /workspace/operations': { body: operation },
  'GET /workspace/operations/:id': {},
  'GET /workspace/files/preview': { query: record({ path: text, offset: digits, limit: digits }, { sheet: digits }) },
  'POST /workspace/files/preview/sheet': {
    body: record(
      { path: text, sheet: whole(), offset: whole(), limit: whole(1), revision: orNull(text) },
      {
        header_row: flag,
        sort: record({ column: whole(), direction: among(['asc', 'desc']) }),
        filters: listOf(filter),
      },
    ),
  },
  'GET /workspace/files/preview/pdf': oneFile,
  'GET /workspace/files/preview/docx': oneFile,
  'POST /workspace/download': paths,

  'GET /workspace/uploads/limits': {},
  'POST /workspace/uploads': { body: record({ request_id: uuid, name: text, size: whole(), media_type: anyText }) },
  'GET /workspace/uploads/:id': {},
  'DELETE /workspace/uploads/:id': {},
  // The file's bytes.
  'PUT /workspace/uploads/:id/content': { body: {} },

  'GET /sandbox': {},
  'POST /sandbox/prewarm': { body: record({}, { session_id: uuid }) },
  'PUT /user/config/sandbox': { body: record({ idle_seconds: whole(60, 3600) }) },
}
