import type { BrowserState } from "@ferrune/protocol"

type Arrangement = Pick<BrowserState, "tabs" | "folders">

const sameIn = <Item>(fields: ReadonlyArray<keyof Item>, one: ReadonlyArray<Item>, other: ReadonlyArray<Item>) =>
  one.length === other.length &&
  one.every((item, at) => item === other[at] || fields.every((field) => item[field] === other[at]?.[field]))

/** Whether two states list the same tabs and folders in the same places. */
export const sameArrangement = (one: Arrangement, other: Arrangement): boolean =>
  sameIn(["id", "zone", "folder"], one.tabs, other.tabs) && sameIn(["id", "parent", "at"], one.folders, other.folders)
