import { type MakerAddresses, makerAddresses } from "./maker-addresses.ts"
import { workspacePattern } from "./workspace.ts"

const SIGN_ON = "/api/manage/designer-sso?"
const UNSCOPED_PAGE = /^\/manage(?=\/|$)(?!\/(?:s|login|logout|switch)(?:[/?#]|$))/

/** The sign-on entry of an app whose start address this is: it carries the workspace into the app. */
const signOnOf = (href: string, maker: MakerAddresses): string | undefined => {
  const apps: ReadonlyArray<readonly [address: string, app: string, next: string]> = [
    [maker.share, "share", "/"],
    [maker.design, "designer", "/"],
    [maker.pos, "pos", "/"],
    [maker.support, "support", "/"],
    [maker.catalogue, "catalogue", "/compte"],
  ]
  const entry = apps.find(([address]) => address === href)
  return entry && `${maker.manageOrigin}${SIGN_ON}app=${entry[1]}&next=${entry[2]}`
}

/** The link that opens one of the maker's pages inside the workspace; every other link stays as it is. */
export const scopedLink = (href: string, scope: string, maker: MakerAddresses = makerAddresses): string => {
  if (!workspacePattern.test(scope) || maker.manageOrigin === "" || href === "") return href
  const link = signOnOf(href, maker) ?? href
  if (!link.startsWith(`${maker.manageOrigin}/`)) return link
  const page = link.slice(maker.manageOrigin.length)
  if (page.startsWith(SIGN_ON)) return page.includes("mngScope=") ? link : `${link}&mngScope=${scope}`
  return maker.manageOrigin + page.replace(UNSCOPED_PAGE, `/manage/s/${scope}`)
}
