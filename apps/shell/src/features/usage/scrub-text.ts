/*
 * Builds a function that replaces telling parts of a text with placeholders. The rules run in a
 * fixed order, each on the result of the one before: addresses with a scheme, this machine's
 * folders, other paths, then bare names, IP addresses, mail addresses and extension ids. Patterns
 * match loosely, and the `short...` functions decide whether a match is replaced or kept.
 */
import { isIPv6 } from "node:net"

/** Folders of this machine, whose names would tell who uses it. */
export interface Places {
  readonly userData?: string | undefined
  readonly app?: string | undefined
  readonly home?: string | undefined
}

const REDACTED = "[REDACTED]"
const redacted = (kind: "path" | "host" | "url" | "ip" | "email" | "extension") => `[REDACTED:${kind}]`

/** The longest text that is kept whole. */
const MAX_LENGTH = 8192

/** They say nothing about the user. */
const KNOWN_HOSTS = new Set([
  "api.github.com",
  "github.com",
  "ferrune.invalid",
  "events.ferrune.invalid",
  "chromewebstore.google.com",
  "clients2.google.com",
])

/**
 * Only these endings make a dotted word a host, so that "updater.ts" stays readable.
 */
const BARE_HOST_TLDS = new Set(
  (
    "com net org edu gov mil int io dev ai co me us uk ca au nz ie de fr nl be ch at es it se no dk fi pl cz eu jp cn kr " +
    "tw hk sg in br ru info biz xyz online site cloud tech local lan internal intranet corp home onion example"
  ).split(" "),
)

type Rule = readonly [pattern: RegExp, replacement: string | ((match: string, ...groups: Array<string>) => string)]

const shortUrl = (match: string, scheme: string, authority: string): string => {
  const host = (authority.split("@").at(-1) ?? "").replace(/:.*$/s, "").toLowerCase()
  if (!KNOWN_HOSTS.has(host)) return `${scheme}://${REDACTED}`
  const rest = match.slice(scheme.length + 3 + authority.length)
  return rest === "" || rest === "/" ? `${scheme}://${host}` : `${scheme}://${host}/${REDACTED}`
}

export const shortName = (match: string, lastLabel: string): string => {
  const host = match.replace(/:.*$/s, "").toLowerCase()
  return BARE_HOST_TLDS.has(lastLabel.toLowerCase()) && !KNOWN_HOSTS.has(host) ? redacted("host") : match
}

/** What can stand behind an address without a bracket between them: nothing, a sign of the sentence, a port. */
const ADDRESS_ENDS = [/$/, /[.:]+$/, /:\d+[.:]*$/]

/**
 * The pattern also catches times such as "12:30:45", which `isIPv6` turns down. A lone "::" is
 * valid IPv6, so a digit or hex letter is required as well.
 */
const shortAddress = (match: string): string => {
  const [, address = ""] = /^\[?([^\]%]*)/.exec(match) ?? []
  const isAddress = /[\da-f]/i.test(address) && ADDRESS_ENDS.some((end) => isIPv6(address.replace(end, "")))
  return isAddress ? redacted("ip") : match
}

/**
 * A folder of one character, such as "/", would match nearly everywhere and gets no rule. The
 * lookahead keeps "/home/ann" from matching inside "/home/anna".
 */
const folderRule = (folder: string | undefined, replacement: string): ReadonlyArray<Rule> =>
  folder === undefined || folder.length < 2
    ? []
    : [[new RegExp(`${RegExp.escape(folder)}(?=[/\\\\'"\\s)]|$)`, "g"), () => replacement]]

const ADDRESSES: ReadonlyArray<Rule> = [
  [/\b([a-z][a-z\d+.-]*):\/\/([^\s/'"<>?#]*)\S*/gi, shortUrl],
  [/\bdata:\S+/gi, `data:${REDACTED}`],
]

/**
 * Runs on to a quote or the end of the line, because paths may hold spaces. Words behind an
 * unquoted path go with it.
 */
const PATHS: Rule = [
  /(?<=^|[\s'"(=:,])(?:(~)[/\\]|\/(?:Users|home|Volumes|private|tmp|var|mnt|media|opt)\/|[a-z]:\\)[^'"\r\n]*/gim,
  (_, home) => (home === undefined ? redacted("path") : `~/${redacted("path")}`),
]

/**
 * Error codes come first, since a host without a dot, as in "ENOTFOUND printer", fits no later
 * rule. Hosts with a path precede bare hosts, which would leave the path standing.
 */
const NAMES: ReadonlyArray<Rule> = [
  [
    /\b(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EHOSTUNREACH)\s+[^\s'"]+/g,
    (_, code) => `${code} ${redacted("host")}`,
  ],
  [/(?<=^|[\s'"(=])(?:[\w-]+\.)+[a-z]{2,}(?::\d+)?\/\S*/gi, redacted("url")],
  [/(?<=^|[\s'"(=,:])(?:[\w-]+\.)+([a-z]{2,})(?::\d+)?(?![\w@-]|\.[\w-])/gi, shortName],
  [/\b\d{1,3}(?:\.\d{1,3}){3}\b(?::\d+)?/g, redacted("ip")],
  [/(?<![\w.])\[?(?:[\da-f]{0,4}:){2,8}[\da-f.]*(?:%\w+)?(?:\](?::\d+)?)?(?!\w)/gi, shortAddress],
  [/(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g, redacted("email")],
  [/\b[a-p]{32}\b/g, redacted("extension")],
]

/** Takes out of a text whatever could tell who the user is or where they have been. */
export const makeScrubText = ({ userData, app, home }: Places): ((text: string) => string) => {
  // `home` follows the folders that may lie within it, or their full paths would no longer match.
  // `PATHS` then shortens the rest: "/home/ann/a.txt" turns into "~/a.txt" and at last
  // "~/[REDACTED:path]".
  const rules: ReadonlyArray<Rule> = [
    ...ADDRESSES,
    ...folderRule(userData, "<userData>"),
    ...folderRule(app, "<app>"),
    ...folderRule(home, "~"),
    PATHS,
    ...NAMES,
  ]
  return (text) => {
    const cut = text.length > MAX_LENGTH ? `${text.slice(0, MAX_LENGTH)}…` : text
    // Both branches make the same call; the test lets TypeScript pick the fitting overload of
    // `replace`.
    return rules.reduce(
      (clean, [pattern, replacement]) =>
        typeof replacement === "string" ? clean.replace(pattern, replacement) : clean.replace(pattern, replacement),
      cut,
    )
  }
}
