import { type MakerAddresses, makerAddresses, scopedLink } from "@ferrune/protocol"

const OUTSIDE_RECORDS = /^\/manage\/(?:s|login|logout|switch)(?:\/|$)/
const TELLING_KEY = /token|password|signature|secret|scope|handoff|^ws$/i

/** The safe link to a record that the management service named by its path, inside the workspace; or the empty text. */
export const recordLink = (path: string, scope: string, maker: MakerAddresses = makerAddresses): string => {
  if (!path.startsWith("/manage/") || /[\u0000-\u0020\\]/.test(path)) return ""
  const link = URL.parse(path, maker.manageOrigin)
  if (link === null || link.origin !== maker.manageOrigin) return ""
  const { pathname, searchParams } = link
  const isRecord = pathname.startsWith("/manage/") && !OUTSIDE_RECORDS.test(pathname) && !/%2f|%5c/i.test(link.href)
  if (!isRecord || [...searchParams.keys()].some((key) => TELLING_KEY.test(key))) return ""
  return scopedLink(link.href, scope, maker)
}
