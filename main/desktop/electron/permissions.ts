import type { Session } from 'electron'

/** A write that comes long after its click, as the share poster's may, is checked as "clipboard-read". */
const GRANTED = ['clipboard-sanitized-write', 'clipboard-read', 'notifications']

/** Without handlers Electron grants every permission, camera and microphone included. */
export function limitPermissions(session: Session): void {
  session.setPermissionRequestHandler((_page, permission, respond) => respond(GRANTED.includes(permission)))
  session.setPermissionCheckHandler((_page, permission) => GRANTED.includes(permission))
}
