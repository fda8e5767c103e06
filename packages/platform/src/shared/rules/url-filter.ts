import { fits } from "../glob.ts"

/** Stands before the host or one of the domains above it. No address has such a sign. */
const DOMAIN = "\0"

/** Whether the address has what the filter of a rule describes. */
export const matchesFilter = (filter: string, url: string): boolean => {
  const [, start = "", middle = "", end] = /^(\|\|?)?(.*?)(\|)?$/s.exec(filter) ?? []
  const host = start === "||" ? (/^[a-z][a-z\d+.-]*:\/\//i.exec(url)?.[0].length ?? url.length) : 0
  const afterHost = start === "||" ? url.indexOf("/", host) : 0
  const read = (sign: string, _: string, place: number) => {
    if (sign === DOMAIN)
      return place === host || (place > host && place < afterHost && url[place - 1] === ".") ? 0 : undefined
    if (sign !== "^") return sign === url[place] ? 1 : undefined
    return place === url.length ? 0 : /[\w.%-]/.test(url[place] ?? "") ? undefined : 1
  }
  const from = start === "||" ? `*${DOMAIN}` : start === "|" ? "" : "*"
  return fits(from + middle + (end ? "" : "*"), url, read)
}
