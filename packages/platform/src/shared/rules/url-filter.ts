import { fits } from "../glob.ts"

const read = (sign: string, url: string, place: number): number | undefined => {
  if (sign !== "^") return sign === url[place] ? 1 : undefined
  return place === url.length ? 0 : /[\w.%-]/.test(url[place] ?? "") ? undefined : 1
}

/** Where the host begins, and each of the domains above it. */
const domainsIn = (url: string): ReadonlyArray<number> => {
  const [start = "", host] = /^[a-z][a-z\d+.-]*:\/\/([^/]*)/i.exec(url) ?? []
  if (host === undefined) return []
  const first = start.length - host.length
  return [first, ...[...host.matchAll(/\./g)].map(({ index }) => first + index + 1)]
}

/** Whether the address has what the filter of a rule describes. */
export const matchesFilter = (filter: string, url: string): boolean => {
  const [, start, middle = "", end] = /^(\|\|?)?(.*?)(\|)?$/s.exec(filter) ?? []
  const rest = end ? middle : `${middle}*`
  if (start === "||") return domainsIn(url).some((place) => fits(rest, url, read, place))
  return fits(start ? rest : `*${rest}`, url, read)
}
