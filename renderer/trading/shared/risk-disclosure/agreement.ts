import { riskDisclosureVersions, type DisclosureKind } from './documents'

interface Acceptance {
  version: string
  /** ISO 8601, UTC */
  agreedAt: string
}

/** The acceptances of every user of this machine, by user id. */
export type RiskDisclosureAgreement = Record<string, Partial<Record<DisclosureKind, Acceptance>> | undefined>

const NOBODY = '0'
let reading: Promise<RiskDisclosureAgreement> | undefined

/** Read once per window. An unreadable record counts as no acceptance, so the user is asked. */
function readAgreements(): Promise<RiskDisclosureAgreement> {
  reading ??= Promise.resolve(globalThis.desktopApi?.getRiskDisclosure()).then(
    (stored) => (stored && typeof stored === 'object' ? (stored as RiskDisclosureAgreement) : {}),
    () => ({}),
  )
  return reading
}

export async function needsRiskDisclosure(userId: string): Promise<boolean> {
  if (userId === NOBODY) return false
  const accepted = (await readAgreements())[userId]
  return (Object.keys(riskDisclosureVersions) as DisclosureKind[]).some(
    (kind) => accepted?.[kind]?.version !== riskDisclosureVersions[kind],
  )
}

export async function recordRiskDisclosureAgreement(userId: string, kind: DisclosureKind): Promise<void> {
  if (userId === NOBODY) return
  const agreements = await readAgreements()
  const acceptance = { version: riskDisclosureVersions[kind], agreedAt: new Date().toISOString() }
  agreements[userId] = { ...agreements[userId], [kind]: acceptance }
  // If saving fails, the acceptance holds for this window and the user is asked again at the next start.
  await globalThis.desktopApi?.setRiskDisclosure(agreements).catch(() => undefined)
}
