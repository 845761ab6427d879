const KB = 1024
const MB = KB * 1024
const GB = MB * 1024

/** Empty for 0 or less. */
export function sizeText(bytes: number): string {
  if (bytes <= 0) return ''
  if (bytes < MB) return `${(bytes / KB).toFixed(1)} KB`
  if (bytes < GB) return `${(bytes / MB).toFixed(1)} MB`
  return `${(bytes / GB).toFixed(2)} GB`
}

/** Bytes per second; unlike sizes, speeds never reach GB. */
export function speedText(speed: number): string {
  if (speed <= 0) return ''
  return speed < MB ? `${(speed / KB).toFixed(1)} KB/s` : `${(speed / MB).toFixed(1)} MB/s`
}
