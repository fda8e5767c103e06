import { scopedLink } from "@ferrune/protocol"
import { order, sendCommand } from "../bridge/index.ts"
import type { Place } from "./place.ts"

const opening = ({ scope }: Pick<Place, "scope">, url: string) =>
  ({ _tag: "OpenTab", input: scopedLink(url, scope) }) as const

/** Opens an address in a tab; one of the maker's pages opens inside the workspace. */
export const openLink = (place: Pick<Place, "scope">, url: string): void => order(opening(place, url))
/** The same from an update. */
export const sendOpenLink = (place: Pick<Place, "scope">, url: string) => sendCommand(opening(place, url))
