import type { Session } from 'electron'

const GRANTED = [
  'clipboard-sanitized-write',
  // A write that comes long after its click, as the share poster's may, is checked under this name.
  'clipboard-read',
  'notifications',
  // The trading engine is on the loopback interface. The second name is that of earlier versions.
  'loopback-network',
  'local-network-access',
]

/** Without handlers Electron grants every permission, camera and microphone included. */
export function limitPermissions(session: Session): void {
  session.setPermissionRequestHandler((_page, permission, respond) => respond(GRANTED.includes(permission)))
  session.setPermissionCheckHandler((_page, permission) => GRANTED.includes(permission))
}
