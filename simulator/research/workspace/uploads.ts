/*
 * Takes in files in two steps: create announces name and size, and receive then reads the content,
 * checks it against that size and writes it into the uploads directory under a free name. Both
 * work on the same Upload object, whose status a client can look up in between. Queued faults let
 * a transfer fail or hide its success, and bytesPerSecond slows it down. Only content of exactly
 * the announced size is stored.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { conflict, missing, Refusal } from '../refusal'
import { isValidName } from './paths'
import { contentOf, type Workspace } from './workspace'

export interface UploadRequest {
  request_id: string
  name: string
  size: number
}

interface Upload extends UploadRequest {
  id: string
  status: 'pending' | 'failed' | 'saving' | 'ready'
  reference?: { kind: 'file'; path: string }
}

/** "uncertain" and "saving" store the file, but only a status request reveals that. */
export type UploadFault = 'uncertain' | 'saving' | 'failed'

export class Uploads {
  readonly limits = {
    max_file_bytes: 50 * 2 ** 20,
    max_batch_files: 10,
    max_batch_bytes: 200 * 2 ** 20,
    max_parallel: 2,
    max_references: 20,
  }
  /** For the next content transfers, one each. */
  faults: UploadFault[] = []
  /** Throttles transfers so that their progress can be watched; 0 is unlimited. */
  bytesPerSecond = 0
  private readonly uploads = new Map<string, Upload>()
  /**
   * Kept apart from the status, so that it is cleared even when a transfer breaks off.
   */
  private readonly receiving = new Set<Upload>()

  constructor(private readonly workspace: Workspace) {}

  create({ request_id, name, size }: UploadRequest): Upload {
    if (!isValidName(name)) throw new Refusal(422, 'UPLOAD_NAME_INVALID')
    if (size > this.limits.max_file_bytes) throw new Refusal(413, 'UPLOAD_LIMIT_EXCEEDED')
    const upload: Upload = { id: randomUUID(), request_id, name, size, status: 'pending' }
    this.uploads.set(upload.id, upload)
    return upload
  }

  find(id: string): Upload {
    const upload = this.uploads.get(id)
    if (!upload) throw missing('UPLOAD_NOT_FOUND')
    return upload
  }

  /** A file that was already saved stays in the workspace. */
  cancel(id: string): void {
    // The lookup throws for an unknown id. Removing the entry is also what a transfer in progress
    // notices once its body has been read.
    this.uploads.delete(this.find(id).id)
  }

  async receive(id: string, body: AsyncIterable<Buffer> | Buffer[]): Promise<Upload> {
    const upload = this.find(id)
    // Nothing is awaited between this check and the add in read, so two requests cannot both pass
    // it.
    if (this.receiving.has(upload)) throw conflict('UPLOAD_BUSY')
    const bytes = await this.read(upload, body)
    // The upload may have been cancelled while the body was being read, so it is looked up again
    // before anything is stored.
    if (!this.uploads.has(id)) throw conflict('UPLOAD_CANCELLED')
    // Repeating a finished transfer returns the stored result, without writing a second file and
    // without using up a fault.
    if (upload.status === 'ready') return upload
    const fault = this.faults.shift()
    // Set in advance, so that each refusal below leaves the upload failed. A failed upload can be
    // sent again, because only "ready" ends the method early.
    upload.status = 'failed'
    if (bytes.length > upload.size) throw new Refusal(413, 'UPLOAD_CONTENT_TOO_LARGE')
    if (bytes.length < upload.size) throw new Refusal(400, 'UPLOAD_CONTENT_LENGTH_MISMATCH')
    if (fault === 'failed') throw new Refusal(422, 'UPLOAD_WRITE_FAILED')

    const path = this.freePath(upload.name)
    this.workspace.write(path, contentOf(bytes))
    Object.assign(upload, { status: 'ready', reference: { kind: 'file', path } })
    // Thrown after the file is written and the upload is ready, so a status request shows the
    // success that this answer hides. For "saving" only the returned copy is altered.
    if (fault === 'uncertain') throw new Refusal(503, 'UPLOAD_PUBLISH_UNCERTAIN')
    return fault === 'saving' ? { ...upload, status: 'saving', reference: undefined } : upload
  }

  private async read(upload: Upload, body: AsyncIterable<Buffer> | Buffer[]): Promise<Buffer> {
    const chunks: Buffer[] = []
    let length = 0
    this.receiving.add(upload)
    try {
      // With a size of 10 and three chunks of 8, the first two are kept and the third is dropped.
      // The 16 bytes are enough for receive to report that the content is too large.
      for await (const chunk of body) {
        // Enough is kept to see that the body is too long; the rest is drained.
        if (length <= upload.size) chunks.push(chunk)
        length += chunk.length
        // Waiting before the next chunk is requested is what slows the sender: 50,000 bytes at
        // 100,000 per second pause for 500 ms.
        if (this.bytesPerSecond) await sleep((chunk.length / this.bytesPerSecond) * 1000, undefined, { ref: false })
      }
    } finally {
      this.receiving.delete(upload)
    }
    return Buffer.concat(chunks)
  }

  private freePath(name: string): string {
    let path = `uploads/${name}`
    for (let copy = 2; this.workspace.typeOf(path); copy++) {
      // Puts the number before the last extension, so "a.csv" becomes "a (2).csv". The lookbehind
      // demands a character before the dot, which turns ".env" into ".env (2)". Each attempt
      // starts from the original name, so numbers do not pile up.
      path = `uploads/${name.replace(/(?<=.)(\.[^.]*)?$/, ` (${copy})$1`)}`
    }
    return path
  }
}
