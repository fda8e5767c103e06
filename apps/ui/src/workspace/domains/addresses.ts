import { manageOrigin, scopeFromTab } from "@ferrune/protocol"

/** The HTTPS origin that the user typed, or the empty text where it isn't one and nothing more. */
export const httpsOrigin = (text: string): string => {
  const typed = text.trim()
  if (typed === "" || /[\s?#\\@]/.test(typed)) return ""
  const url = URL.parse(typed.includes("://") ? typed : `https://${typed}`)
  const isBare = url?.protocol === "https:" && url.pathname === "/" && url.username === "" && url.password === ""
  return isBare && url.hostname.includes(".") ? url.origin : ""
}

/** A web page's address without its query and fragment, or the empty text. */
export const pageAddress = (address: string): string => {
  const url = URL.parse(address)
  if (url === null || !/^https?:$/.test(url.protocol) || url.username !== "" || url.password !== "") return ""
  return url.origin + url.pathname
}

/** A client's web site: two HTTPS origins, each empty until it is named. */
export type Domains = { readonly production: string; readonly staging: string }

/** The same page on the client's other site, or the empty text. */
export const otherEnvironmentUrl = (address: string, { production, staging }: Domains): string => {
  const page = URL.parse(pageAddress(address))
  if (page === null || production === "" || staging === "" || production === staging) return ""
  if (page.origin === production) return staging + page.pathname
  return page.origin === staging ? production + page.pathname : ""
}

const LONGEST = 550
/** As Chromium writes the address of a page; other programs may write the same one in other ways. */
const IN_NORMAL_FORM = /^https?:\/\/[a-z\d.-]+\//
const ACTS =
  /\/(?:logout|signin|signout|login|auth|oauth|confirm|reset|invite|activate|delete|token|password|wp-login\.php|action|switch)(?:\/|$)/i
const MAY_BE_SECRET = /[\w-]{33,}|%[\da-f]{2}/i

/** The page's address as it may be remembered for the workspace, or the empty text for any other page. */
export const clientPath = (
  address: string,
  scope: string,
  { production, staging }: Domains,
  management: string = manageOrigin,
): string => {
  const isOfSite = [production, staging, management].some((origin) => origin !== "" && address.startsWith(origin))
  // Asked for every tab at each change, and parsing is slow.
  if (!isOfSite && IN_NORMAL_FORM.test(address)) return ""
  const page = URL.parse(pageAddress(address))
  if (page === null || page.href.length > LONGEST || ACTS.test(page.pathname) || MAY_BE_SECRET.test(page.pathname))
    return ""
  const isOfWorkspace =
    page.origin === management && management !== ""
      ? scope !== "" && scopeFromTab(page.href, management) === scope
      : page.protocol === "https:" && [production, staging].includes(page.origin)
  return isOfWorkspace ? page.href : ""
}
