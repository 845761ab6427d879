/** A PowerShell string in which nothing is expanded. PowerShell also treats typographic quotes as single quotes. */
export function powerShellLiteral(text: string): string {
  return `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`
}

/** A string for sh, bash and zsh in which nothing is expanded. */
export function shellLiteral(text: string): string {
  return `'${text.replaceAll("'", `'"'"'`)}'`
}
