export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** Such a file is never loaded as text. */
export const isPreviewFile = (path: string): boolean =>
  /\.(pdf|docx|pptx|xlsx?|ods|parquet|csv|tsv|png|jpe?g|webp|gif|bmp|avif)$/i.test(path)

export const isMarkdownFile = (path: string): boolean => /\.md$/i.test(path)
