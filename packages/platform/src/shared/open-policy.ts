import { EXTENSION_FILES } from "./extension-files.ts"

/** The header with which a server says what its document may load and run. */
export const POLICY = "content-security-policy"
/** Under this name a document that lets extensions add to it tells them how. */
export const SECRET_NAME = "added"

/** What a document may load, and what governs each when the policy doesn't name it. */
const KINDS: Readonly<Record<string, ReadonlyArray<string>>> = {
  "script-src": ["default-src"],
  "script-src-elem": [],
  "style-src": ["default-src"],
  "style-src-elem": [],
  "img-src": ["default-src"],
  "font-src": ["default-src"],
  "media-src": ["default-src"],
  "connect-src": ["default-src"],
  "frame-src": ["child-src", "default-src"],
}

/** Nobody but a script that runs there already can have made what has such an address. */
const IS_SHOWN = /^(img|media)-src$/

const isNone = (source: string): boolean => source.toLowerCase() === "'none'"

/** Where a page may write styles into itself anyway, a nonce would forbid it to. */
const isInline = (sources: ReadonlyArray<string>): boolean =>
  sources.some((source) => source.toLowerCase() === "'unsafe-inline'") &&
  !sources.some((source) => /^'(nonce|sha\d+)-/i.test(source))

const openOne = (policy: string, origin: string, secret: string): string => {
  const directives = new Map<string, ReadonlyArray<string>>()
  for (const directive of policy.split(";")) {
    const [name = "", ...values] = directive.trim().split(/\s+/)
    // Of two directives with one name only the first counts.
    if (name !== "" && !directives.has(name.toLowerCase())) directives.set(name.toLowerCase(), values)
  }
  const opened = Object.entries(KINDS).flatMap(([kind, others]) => {
    const governing = [kind, ...others].find((name) => directives.has(name))
    if (governing === undefined) return []
    const sources = directives.get(governing)!.filter((source) => !isNone(source))
    const isForNonce = kind.startsWith("style-src") && !isInline(sources)
    const added = [...(isForNonce ? [`'nonce-${secret}'`] : []), ...(IS_SHOWN.test(kind) ? ["blob:"] : [])]
    return [[kind, [...sources, origin, ...added]] as const]
  })
  const names = directives.get("trusted-types")
  const types = names ? [["trusted-types", [...names.filter((name) => !isNone(name)), secret]] as const] : []
  return [...new Map([...directives, ...opened, ...types])].map((directive) => directive.flat().join(" ")).join("; ")
}

/**
 * Lets pass what comes from an origin, styles that have the secret as their nonce, and a policy for trusted types that has it as
 * its name. Everything else stays as forbidden as it was.
 */
export const openPolicy = (policies: string, origin: string, secret: string): string =>
  policies
    .split(",")
    .map((policy) => openOne(policy, origin, secret))
    .join(", ")

/**
 * A document's policy binds extensions too, since Chromium doesn't know them here. No stranger knows the secret, which is new for
 * each document, and the files are those that extensions open to the page. False when there is no policy.
 */
export const openHeaders = (headers: Headers, mayBeFramed: boolean): boolean => {
  const policy = headers.get(POLICY)
  if (!policy) return false
  const secret = crypto.randomUUID()
  headers.set(POLICY, openPolicy(policy, `https://*.${EXTENSION_FILES}`, secret))
  // With this header the page around a frame reads the other one too, and could bring its own styles in.
  const isToldAround = mayBeFramed && headers.has("timing-allow-origin")
  if (!isToldAround) headers.append("server-timing", `${SECRET_NAME};desc=${secret}`)
  return true
}
