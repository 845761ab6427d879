/*
 * Gives tests a complete backend without a network port or real timers. Hooks build a world and
 * service before each test and remove them afterwards, while the returned functions send requests
 * and move the clock.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { afterEach, beforeEach } from 'vitest'
import { DEFAULT_PORTS } from '@/common/ports'
import { openWorld } from '../demo/demo'
import { createBackendService } from '../server'
import { tick } from '../world/tick'
import type { World } from '../world/world'

/** A fresh demo backend for each test, on a clock that only `pass` moves. */
export function useBackend(startTime = '2026-01-05T14:32:00') {
  let folder: string
  let now: number
  let world: World
  let service: FastifyInstance

  // The world reads the time through a closure over now, so later changes to that variable move
  // its clock.
  beforeEach(async () => {
    folder = mkdtempSync(join(tmpdir(), 'corvane-world-'))
    now = new Date(startTime).getTime()
    world = openWorld(join(folder, 'velko_trading.db'), () => now)
    service = await createBackendService(world, '1.0.0', DEFAULT_PORTS)
  })
  // The service closes before its folder is removed.
  afterEach(async () => {
    await service.close()
    rmSync(folder, { recursive: true })
  })

  // Ticks once per second instead of jumping, so pass(90) runs 90 ticks and no intermediate step
  // is skipped.
  function pass(seconds: number): void {
    for (let second = 0; second < seconds; second++) {
      now += 1000
      tick(world)
    }
  }

  /** A path without a leading slash is relative to /api/v1/. */
  async function call(method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, payload?: object) {
    const headers = { 'x-velko-actor': 'HUMAN', 'x-velko-actor-id': 'DESKTOP_ACCOUNT_VIEW' }
    const response = await service.inject({
      method,
      url: path.startsWith('/') ? path : `/api/v1/${path}`,
      payload,
      headers,
    })
    // JSON is parsed, while downloads such as logs and reports come back as plain text.
    return String(response.headers['content-type']).includes('json') ? response.json() : response.body
  }

  const read = async (path: string) => (await call('GET', path)).data
  // The world and service are returned as functions because they are replaced for each test and do
  // not exist yet when useBackend returns.
  return { call, read, pass, world: () => world, service: () => service }
}
