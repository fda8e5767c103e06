import { Schema } from "effect"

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
 * An address as the user is told it: without a name and password, which may look like another host, and never cut before the
 * end of its host, which says most.
 */
export const shownAddress = (address: string): string => {
  const url = URL.parse(address)
  if (url !== null) [url.username, url.password] = ["", ""]
  const text = url?.href ?? address
  const length = Math.max(ADDRESS_SHOWN, url === null ? 0 : `${url.protocol}//${url.host}/`.length)
  return text.length > length ? `${text.slice(0, length)}…` : text
}

const plain = (pattern: string): string => pattern.trim().toLowerCase()

/** The subdomains alone, if the pattern begins with "*.". */
export const matches = (host: string, pattern: string): boolean => {
  const site = plain(pattern)
  return site.startsWith("*.") ? host.endsWith(site.slice(1)) : host === site || host.endsWith(`.${site}`)
}

const SitePatterns = Schema.optionalKey(Schema.Array(Schema.String))
const SiteLists = Schema.Struct({ ask: SitePatterns, allow: SitePatterns })

/** The user's own list, beside the one above. */
export type AgentSites = typeof SiteLists.Type

/** Nothing when the text is no such list. */
export const agentSitesIn = Schema.decodeUnknownOption(Schema.fromJsonString(SiteLists))

const isSensitive = (host: string, { ask = [], allow = [] }: AgentSites): boolean => {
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
  const known = [...DEFAULT_SENSITIVE, ...(sites.ask ?? []).map(plain)]
  const below = known.filter((site) => site.endsWith(`.${host}`))
  return [...new Set([host, ...below])].filter((site) => isSensitive(site, sites))
}
