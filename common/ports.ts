/** Loopback ports of the programs that run beside the client, and of the simulator's services. */
export const DEFAULT_PORTS = {
  backend: 47210,
  agent: 47220,
  site: 47310,
  account: 47320,
  storage: 47330,
  quotes: 47340,
} as const

export type ServiceName = keyof typeof DEFAULT_PORTS
export type Ports = Record<ServiceName, number>

export function portsFrom(env: Record<string, string | undefined>): Ports {
  const ports: Ports = { ...DEFAULT_PORTS }
  for (const name of Object.keys(ports) as ServiceName[]) {
    const given = Number(env[`CORVANE_${name.toUpperCase()}_PORT`])
    if (Number.isInteger(given) && given > 0 && given < 65536) ports[name] = given
  }
  return ports
}

/** Responds with code 0 as soon as the local backend can serve requests. */
export const BACKEND_HEALTH_PATH = '/api/v1/health'
