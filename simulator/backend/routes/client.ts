/*
 * Tells the client which version the backend runs, which release is on offer and whether the CLI
 * entry may be shown. Release and permission are read from the world state on each request, so a
 * change there shows in the next reply. Session and telemetry posts are merely acknowledged.
 */
import type { FastifyInstance } from 'fastify'
import { BACKEND_HEALTH_PATH, type Ports } from '@/common/ports'
import type { VersionRecord } from '@/common/updates'
import { ok } from '../responses'
import type { World } from '../world/world'

/** Endpoints about the client itself: health, the release record, the CLI permission, telemetry. */
export function clientRoutes(service: FastifyInstance, world: World, version: string, ports: Ports): void {
  service.get(BACKEND_HEALTH_PATH, async () => ok({ version }, 'ok'))

  service.get('/api/v1/version/latest', async () => {
    const storage = `http://127.0.0.1:${ports.storage}`
    // Naming the running version as the latest one means that no server update is on offer by
    // default.
    const noUpdate: VersionRecord = {
      update_type: 'both',
      force_update: false,
      latest_client_version: '1.0.0',
      latest_server_version: version,
      min_supported_client_version: null,
      min_supported_server_version: null,
      release_date: '2025-01-01 00:00:00',
      release_notes: [],
      client_download_url: { darwin: `${storage}/macos/Corvane.zip` },
      server_download_url: {
        win: `${storage}/windows/velko_trading.zip`,
        darwin: `${storage}/macos/velko_trading.zip`,
        linux: `${storage}/linux/velko_trading.zip`,
      },
    }
    // The stored release overrides the defaults field by field, not deeply: one that sets
    // server_download_url has to bring the URLs of all platforms it needs.
    return ok({ ...noUpdate, ...world.state.release })
  })

  service.get('/api/v1/clientFeatures/cli-entry', async ({ headers }, reply) => {
    // Here the HTTP status itself is 401, not just the code in the body.
    if (!headers.authorization) return reply.code(401).send({ code: 401, message: '请先登录', data: null })
    // Only 'allowed' makes the entry visible; the status goes along so that other values can be
    // told apart.
    const { cliEntry } = world.state
    return { code: 200, message: '', data: { cliEntryVisible: cliEntry === 'allowed', cliEntryStatus: cliEntry } }
  })

  for (const path of ['clientFeatures/cli-session', 'telemetry/session', 'clientTelemetry/cli-events'])
    service.post(`/api/v1/${path}`, async () => ok())
}
