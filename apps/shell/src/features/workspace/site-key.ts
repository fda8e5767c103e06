const ALPHABET = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz"
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i
const KEY_LENGTH = 22

/** The workspace key of a management site: its UUID in base 58. Any other text has none. */
export const siteKey = (uuid: string): string => {
  if (!UUID.test(uuid)) return ""
  let rest = BigInt(`0x${uuid.replaceAll("-", "")}`)
  let key = ""
  for (; rest > 0n; rest /= 58n) key = ALPHABET.charAt(Number(rest % 58n)) + key
  return key.padStart(KEY_LENGTH, "1")
}

/** The organisation and the workspace that the management service says it is signed in to. */
export const signedInScope = (scope: string): { readonly organisation: string; readonly key: string } => {
  const [organisation = "", site = ""] = scope.split(":", 2)
  return { organisation, key: siteKey(site) }
}
