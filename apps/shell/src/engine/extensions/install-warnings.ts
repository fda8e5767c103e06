import { partsOf } from "@ferrune/platform/shared/address-pattern.ts"
import { inOneLine, plainName } from "@ferrune/platform/shared/foreign-text.ts"
import { Option, Schema } from "effect"
import { PERMISSION_WARNINGS, SILENT_PERMISSIONS } from "./permission-warnings.ts"

const ALL_SITES = "Read and change all your data on all websites"
const READ_HISTORY = "Read your browsing history"
const CHANGE_HISTORY = "Read and change your browsing history"
const READ_ICONS = "Read the icons of the websites you visit"

const Anything = Schema.optionalKey(Schema.Array(Schema.Unknown))
const decodeManifest = Schema.decodeUnknownOption(
  Schema.Struct({ permissions: Anything, host_permissions: Anything, content_scripts: Anything }),
)
const decodeScript = Schema.decodeUnknownOption(Schema.Struct({ matches: Anything }))

const textsOf = (values: ReadonlyArray<unknown> = []): ReadonlyArray<string> =>
  values.filter((value) => typeof value === "string")

const isPattern = (permission: string) => permission === "<all_urls>" || permission.includes("://")

const distinct = <Value>(values: ReadonlyArray<Value>): ReadonlyArray<Value> => [...new Set(values)]

const WEB_SCHEMES = ["http", "https", "ws", "wss"]
const WILDCARD = /^all (.*) sites$/

/** A host, "all example.com sites", or "*" for every site. */
const siteOf = (pattern: string): string | undefined => {
  const { schemes = [], host = "" } = partsOf(pattern) ?? {}
  if (!schemes.some((scheme) => WEB_SCHEMES.includes(scheme))) return undefined
  // What ends in ".com" is no site. A few such patterns reach nearly all of them.
  if (/^\*\.[^.]+$/.test(host)) return "*"
  return host.startsWith("*.") ? `all ${host.slice(2)} sites` : host || undefined
}

const sitesLine = (sites: ReadonlyArray<string>): string | undefined => {
  const domains = sites.flatMap((site) => WILDCARD.exec(site)?.[1] ?? [])
  const isCovered = (site: string) => domains.some((domain) => site === domain || site.endsWith(`.${domain}`))
  const [first, second, third, ...more] = sites.filter((site) => !isCovered(site))
  const on = "Read and change your data on"
  if (first === undefined) return undefined
  if (second === undefined) return `${on} ${first}`
  if (third === undefined) return `${on} ${first} and ${second}`
  return more.length === 0 ? `${on} ${first}, ${second}, and ${third}` : `${on} a number of websites`
}

/** What an extension may do once it is added, a line each, the sites that it reaches first. */
export const installWarnings = (input: unknown): ReadonlyArray<string> => {
  const manifest = Option.getOrUndefined(decodeManifest(input))
  if (manifest === undefined) return []
  const named = textsOf(manifest.permissions)
  const scripts = manifest.content_scripts?.flatMap((script) => Option.toArray(decodeScript(script))) ?? []
  const patterns = [
    ...named.filter(isPattern),
    ...textsOf(manifest.host_permissions),
    ...scripts.flatMap(({ matches }) => textsOf(matches)),
  ]
  const sites = distinct(patterns.flatMap((pattern) => siteOf(pattern) ?? []))
  const lines = named
    .filter((permission) => !isPattern(permission) && !SILENT_PERMISSIONS.has(permission))
    .map((permission) => PERMISSION_WARNINGS.get(permission) ?? `Use the “${plainName(permission)}” permission`)

  const allSites = sites.includes("*") || lines.includes(ALL_SITES)
  const implied = new Set([
    ALL_SITES,
    ...(allSites ? [READ_HISTORY, READ_ICONS] : []),
    ...(lines.includes(CHANGE_HISTORY) ? [READ_HISTORY] : []),
  ])
  const reach = allSites ? ALL_SITES : sitesLine(sites)
  return distinct([...(reach === undefined ? [] : [inOneLine(reach)]), ...lines.filter((line) => !implied.has(line))])
}
