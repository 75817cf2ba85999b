/** Every event of an element carries what it tells in `detail`. */
export interface ElementEvent<Detail = Record<string, never>> {
  detail: Detail
}
