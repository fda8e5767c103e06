import type { BrowserState } from "@ferrune/protocol"

/** Tells whether two states list the same tabs and folders in the same places. */
export const tabArrangement = ({ tabs, folders }: Pick<BrowserState, "tabs" | "folders">): string =>
  [
    ...tabs.map(({ zone, folder, id }) => `${zone}:${folder ?? ""}:${id}`),
    ...folders.map(({ id, parent, at }) => `${id}:${parent ?? ""}:${at}`),
  ].join(" ")
