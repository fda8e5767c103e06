import { hostLabel } from "@ferrune/interface/kit"
import type { AddressBarPlace, Tab } from "@ferrune/protocol"

/** Signs that can't be seen, that turn the text around them, or that pass for the browser's own lock. */
const DECEIVING = /[%\p{C}\p{Zl}\p{Zp}\u115f\u1160\u2800\u3164\uffa0\u{1f50f}-\u{1f513}]/u

/** With letters instead of their codes. What would change how the address is read stays as it is. */
const readable = (path: string): string =>
  path.replace(/(?:%[0-9a-f]{2})+/gi, (codes) => {
    try {
      const text = decodeURI(codes)
      return DECEIVING.test(text) ? codes : text
    } catch {
      return codes
    }
  })

const addressPathOf = (address: string): string => {
  const url = URL.parse(address)
  if (url === null || (url.protocol !== "http:" && url.protocol !== "https:")) return ""
  const path = readable(url.pathname + url.search + url.hash)
  return path === "/" ? "" : path
}

type AddressText = { readonly host: string; readonly title: string; readonly path: string }

/** As much of a tab's whereabouts as the place has room for; a part that isn't shown is empty. */
export const addressText = ({ url, title }: Pick<Tab, "url" | "title">, place: AddressBarPlace): AddressText => {
  const host = hostLabel(url)
  return {
    host,
    title: place === "TopBar" && title !== "" && title !== host ? title : "",
    path: place === "Sidebar" ? "" : addressPathOf(url),
  }
}
