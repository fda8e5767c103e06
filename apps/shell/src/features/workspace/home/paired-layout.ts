/*
 * Decodes a JSON list of addresses and returns it only if it is a valid layout and each address
 * passes `isPlain`. Text that doesn't decode counts as an empty list, so callers get no error,
 * just no layout.
 */
import { type MakerAddresses, makerAddresses, workspacePattern } from "@ferrune/protocol"
import { Option, Schema } from "effect"

const LONGEST = 550
const ACTS = new Set(["delete", "logout", "reset", "auth", "oauth", "confirm", "token", "password", "action", "switch"])

const decode = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Array(Schema.String)))

/** Whether opening the address only shows something. */
const isPlain = (address: string, scope: string, { manageOrigin }: MakerAddresses): boolean => {
  const url = URL.parse(address)
  if (url === null || url.href !== address || address.length > LONGEST) return false
  const isOwn = manageOrigin !== "" && url.origin === manageOrigin
  if (url.protocol !== "https:" && !isOwn) return false
  // Looks for the signs themselves, as a bare "?" or "#" at the end leaves `search` and `hash`
  // empty.
  if (url.username || url.password || address.includes("?") || address.includes("#")) return false
  // Compares whole path segments in lower case: "/b/Logout" is refused, "/b/logout-help" isn't.
  if (url.pathname.split("/").some((segment) => ACTS.has(segment.toLowerCase()))) return false
  return !isOwn || (workspacePattern.test(scope) && url.pathname.startsWith(`/manage/s/${scope}/`))
}

/** The two to four addresses that are to stand side by side; none when one of them may not. */
export const pairedLayout = (
  text: string,
  scope: string,
  maker: MakerAddresses = makerAddresses,
): ReadonlyArray<string> => {
  const addresses = Option.getOrElse(decode(text), () => [])
  const isLayout = addresses.length >= 2 && addresses.length <= 4 && new Set(addresses).size === addresses.length
  return isLayout && addresses.every((address) => isPlain(address, scope, maker)) ? addresses : []
}
