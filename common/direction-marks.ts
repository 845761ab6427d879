/**
 * Characters that only change the direction in which text is shown: with one of them, "结算单xcod.exe" reads
 * "结算单exe.docx". Other invisible characters belong to emoji and to Persian names.
 */
export const withoutDirectionMarks = (name: string): string =>
  name.replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')
