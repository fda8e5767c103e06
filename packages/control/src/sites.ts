import { Option, Schema } from "effect"

const PASSWORDS_AND_MAIL = [
  "1password.com",
  "bitwarden.com",
  "lastpass.com",
  "dashlane.com",
  "keepersecurity.com",
  "proton.me",
]
const PAYMENTS = ["paypal.com", "stripe.com", "wise.com", "venmo.com", "cash.app", "klarna.com", "skrill.com"]
const TRADING = [
  "coinbase.com",
  "kraken.com",
  "binance.com",
  "schwab.com",
  "fidelity.com",
  "robinhood.com",
  "interactivebrokers.com",
]
const BANKS = [
  "chase.com",
  "bankofamerica.com",
  "wellsfargo.com",
  "citi.com",
  "capitalone.com",
  "americanexpress.com",
  "discover.com",
  "sparkasse.de",
  "dkb.de",
  "ing.de",
  "comdirect.de",
  "hsbc.co.uk",
  "barclays.co.uk",
  "natwest.com",
  "revolut.com",
  "n26.com",
  "monzo.com",
]
const ACCOUNTS = [
  "accounts.google.com",
  "myaccount.google.com",
  "appleid.apple.com",
  "account.apple.com",
  "account.microsoft.com",
  "login.live.com",
]

/** Money, passwords and the security of accounts: agents ask first. */
export const DEFAULT_SENSITIVE = [...PASSWORDS_AND_MAIL, ...PAYMENTS, ...TRADING, ...BANKS, ...ACCOUNTS]

const LOOKS_LIKE_A_BANK = /(?:^|\.)[a-z0-9-]*bank[a-z0-9-]*\./i

const PASSWORD_MANAGERS: ReadonlySet<string> = new Set([
  "aeblfdkhhhdcdjpifhhbdiojplfjncoa",
  "nngceckbapebfimnlniiiahkandclblb",
  "hdokiejnpimakedhajhdlcegeplioahd",
  "fdjamakpfbbddfjaooikfcpapjohcfmg",
  "bfogiafebfohielmmehodmfbbebbbpei",
  "ghmbeldphafepmbegfdlkpapadhbakde",
  "eiaeiblijfjekdanodkjadfinkhbfgcd",
  "oboonakemofpalcgghocfoadofidjkkk",
])

/** Whether the extension, by its id in the Chrome Web Store, keeps passwords. */
export const isPasswordManager = (extension: string): boolean => PASSWORD_MANAGERS.has(extension)

/** The host that an address belongs to: of a page's own objects, that of the page that made them. */
export const hostOf = (address: string): string => {
  const url = URL.parse(address.trim().replace(/^(?:view-source:\s*)+/i, ""))
  const owner = url?.protocol === "blob:" ? URL.parse(url.origin) : url
  return owner?.hostname.toLowerCase().replace(/\.+$/, "") ?? ""
}

const ADDRESS_SHOWN = 200

/**
 * Whom an address belongs to, as the user is told it. The origin is never cut, as its end says most, and what stands before
 * an @ may look like another one.
 */
export const siteOf = (address: string): string => {
  const url = URL.parse(address)
  const owner = url?.protocol === "blob:" ? URL.parse(url.origin) : url
  if (owner?.host) return `${owner.protocol}//${owner.host}`
  return address.length > ADDRESS_SHOWN ? `${address.slice(0, ADDRESS_SHOWN)}…` : address
}

/** People also write down addresses, and names in their own letters. */
const hostIn = (pattern: string): string => hostOf(pattern.includes("://") ? pattern : `https://${pattern.trim()}`)

/** The subdomains alone, if the pattern begins with "*.". */
export const matches = (host: string, pattern: string): boolean => {
  const site = hostIn(pattern)
  if (site.startsWith("*.")) return host.endsWith(site.slice(1))
  return site !== "" && (host === site || host.endsWith(`.${site}`))
}

const SitePattern = Schema.String.check(
  Schema.makeFilter((pattern) => pattern.trim() === "" || /^(\*\.)?[^*]+$/.test(hostIn(pattern)), {
    expected: "a site",
  }),
)

const SiteLists = Schema.Struct({
  ask: Schema.optionalKey(Schema.Array(SitePattern)),
  allow: Schema.optionalKey(Schema.Array(SitePattern)),
})
/** The user's own list, beside the one above. One that can't be read may name every site. */
export type AgentSites = typeof SiteLists.Type | "Unreadable"

const decodeLists = Schema.decodeUnknownOption(Schema.fromJsonString(SiteLists), { onExcessProperty: "error" })

/** Also a slip in the name of a list makes it unreadable. */
export const agentSitesIn = (text: string | undefined): AgentSites =>
  text === undefined ? {} : Option.getOrElse(decodeLists(text), () => "Unreadable")

const isSensitive = (host: string, sites: AgentSites): boolean => {
  if (sites === "Unreadable") return host !== ""
  const { ask = [], allow = [] } = sites
  const isAmong = (patterns: ReadonlyArray<string>) => patterns.some((pattern) => matches(host, pattern))
  if (host === "" || isAmong(allow)) return false
  return isAmong(DEFAULT_SENSITIVE) || isAmong(ask) || LOOKS_LIKE_A_BANK.test(`${host}.`)
}

/** The address's host, when agents must ask before they use it. */
export const sensitiveHost = (address: string, sites: AgentSites): string | undefined => {
  const host = hostOf(address)
  return isSensitive(host, sites) ? host : undefined
}

/** The same for what reaches all subdomains of a host: those that are known to be sensitive, and the host itself. */
export const sensitiveWithin = (host: string, sites: AgentSites): ReadonlyArray<string> => {
  const own = sites === "Unreadable" ? [] : (sites.ask ?? [])
  const known = [...DEFAULT_SENSITIVE, ...own.map(hostIn)]
  const below = known.filter((site) => site.endsWith(`.${host}`))
  return [...new Set([host, ...below])].filter((site) => isSensitive(site, sites))
}
