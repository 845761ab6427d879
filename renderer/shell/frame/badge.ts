/** Count as the menu's narrow badge shows it: whole thousands as "k", whole ten thousands as "w". */
export function badgeText(count: number): string {
  if (count >= 10_000) return `${Math.floor(count / 10_000)}w`
  if (count >= 1000) return `${Math.floor(count / 1000)}k`
  return String(count)
}
