import { hostLabel } from "@ferrune/interface/kit"
import type { AddressBarPlace, Tab } from "@ferrune/protocol"

export const addressPathOf = (address: string): string => {
  const url = URL.parse(address)
  if (url === null || (url.protocol !== "http:" && url.protocol !== "https:")) return ""
  const path = url.pathname + url.search + url.hash
  return path === "/" ? "" : path
}

export type AddressText = { readonly host: string; readonly title: string; readonly path: string }

/** As much of a tab's whereabouts as the place has room for; a part that isn't shown is empty. */
export const addressText = ({ url, title }: Pick<Tab, "url" | "title">, place: AddressBarPlace): AddressText => {
  const host = hostLabel(url)
  return {
    host,
    title: place === "TopBar" && title !== "" && title !== host ? ` / ${title}` : "",
    path: place === "Sidebar" ? "" : addressPathOf(url),
  }
}
