import axios, { AxiosError, AxiosHeaders, type AxiosAdapter, type InternalAxiosRequestConfig } from 'axios'
import { parseJson } from '@/renderer/utils/values'
import { isEnvelope } from './envelope'

/** The code of a command that never reached the backend. */
export const NOT_SENT = 'ECONNREFUSED'

/** Ends the wait when the caller aborts or its time is up. The command itself can no longer be taken back. */
function abandoned({ signal, timeout }: InternalAxiosRequestConfig): Promise<never> {
  return new Promise((_resolve, reject) => {
    signal?.addEventListener?.('abort', () => reject(new axios.CanceledError()))
    if (timeout) setTimeout(() => reject(new AxiosError('', AxiosError.ECONNABORTED)), timeout)
  })
}

/** Sends a command for the local backend through the main process, which never sends it twice. */
export const sendBackendCommand: AxiosAdapter = async (config) => {
  const { method = '', data, validateStatus } = config
  const headers = AxiosHeaders.from(config.headers)
  if (data === undefined) headers.delete('Content-Type')
  const command = {
    method: method.toUpperCase(),
    url: axios.getUri(config),
    headers: headers.toJSON() as Record<string, string>,
    body: data as string | undefined,
  }
  const reply = await Promise.race([globalThis.desktopApi!.sendBackendCommand(command), abandoned(config)])
  if (reply === 'unsent') throw new AxiosError('', NOT_SENT)
  if (reply === 'lost') throw new AxiosError('', AxiosError.ERR_NETWORK)

  const { status, body } = reply
  const response = { status, statusText: '', headers: AxiosHeaders.from(reply.headers), data: body, config }
  if (validateStatus && !validateStatus(status)) {
    throw new AxiosError('', AxiosError.ERR_BAD_RESPONSE, config, undefined, response)
  }
  // Without a readable response, nothing tells whether the command was carried out.
  if (!isEnvelope(parseJson(body))) throw new AxiosError('', AxiosError.ERR_BAD_RESPONSE)
  return response
}
