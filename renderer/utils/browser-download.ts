/** The browser may still be reading the blob well after the click. */
const OBJECT_URL_LIFETIME_MS = 60_000

export function downloadInBrowser(blob: Blob, fileName: string, page = document): void {
  const url = URL.createObjectURL(blob)
  const link = Object.assign(page.createElement('a'), { href: url, download: fileName, hidden: true })
  page.body.append(link)
  try {
    link.click()
  } finally {
    link.remove()
    setTimeout(() => URL.revokeObjectURL(url), OBJECT_URL_LIFETIME_MS)
  }
}
