/** Joins pages: an id that is already listed keeps its place and takes the newer record. */
export const mergeById = <Item extends { id: string }>(listed: Item[], page: Item[]): Item[] => [
  ...new Map([...listed, ...page].map((item) => [item.id, item])).values(),
]
