import type { WorkspaceRow } from "@ferrune/protocol"
import type { Memory } from "../memory.ts"
import type { Place, PlaceTab } from "../place.ts"
import { type Domains, httpsOrigin, otherEnvironmentUrl, pageAddress } from "./addresses.ts"

/** What the directory knows of the workspace, once it has answered. */
export type Known = WorkspaceRow | undefined

/** Where everything that belongs to one workspace is remembered. */
export const sitesKey = ({ profile, scope }: Pick<Place, "profile" | "scope">): string =>
  `ferrune.sites.${profile}.${scope}`

export const siteDomains = (memory: Memory, place: Pick<Place, "profile" | "scope">, known: Known): Domains => {
  const key = sitesKey(place)
  return {
    production: httpsOrigin(memory[`${key}.production`] ?? known?.detail ?? ""),
    staging: httpsOrigin(memory[`${key}.staging`] ?? ""),
  }
}

/** The shown page on the client's other site, and the tab that has it open already. */
export const environmentSwitch = (
  { url, tabs }: Place,
  domains: Domains,
): { readonly next: string; readonly tab: PlaceTab | undefined } | undefined => {
  const next = otherEnvironmentUrl(url, domains)
  if (next === "") return undefined
  return { next, tab: tabs.find((tab) => !tab.asleep && pageAddress(tab.url) === next) }
}

export const withoutScheme = (address: string): string => address.replace(/^https?:\/\//, "")
