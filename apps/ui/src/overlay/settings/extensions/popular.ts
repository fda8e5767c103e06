/**
 * Supplies a fixed list of suggested extensions and picks a tile colour for an extension id. A
 * listed id takes the tint of its entry; another id gets one computed from its characters, so no
 * colour has to be stored.
 */
type Popular = { readonly id: string; readonly name: string; readonly blurb: string; readonly tint: string }

export const popularExtensions: ReadonlyArray<Popular> = [
  { id: "ddkjiahejlhfcafbddmgiahcphecmpfh", name: "uBlock Origin Lite", blurb: "Blocks ads and trackers", tint: "red" },
  { id: "aeblfdkhhhdcdjpifhhbdiojplfjncoa", name: "1Password", blurb: "Passwords and passkeys", tint: "blue" },
  { id: "nngceckbapebfimnlniiiahkandclblb", name: "Bitwarden", blurb: "Open-source passwords", tint: "indigo" },
  { id: "eimadpbcbfnmbkopoojfekhnkhdbieeh", name: "Dark Reader", blurb: "Dark mode for every site", tint: "graphite" },
  { id: "kbfnbcaeplbcioakkpcpgfkobkghlhen", name: "Grammarly", blurb: "Writing help everywhere", tint: "green" },
  { id: "fmkadmapgofadopljbjfkapdkoienihi", name: "React Developer Tools", blurb: "Inspect React apps", tint: "cyan" },
]

/**
 * The index depends on the length and order of this list, so changing either recolours unlisted
 * extensions.
 */
const TINTS = ["green", "blue", "pink", "orange", "indigo", "cyan", "red", "cedar"]

/** Always the same colour for the same extension. */
export const tileTint = (id: string): string => {
  // For "ab" the sum is 97 + 98 = 195, and 195 % 8 = 3 picks "orange".
  const sum = [...id].reduce((total, letter) => total + letter.charCodeAt(0), 0)
  return popularExtensions.find((one) => one.id === id)?.tint ?? TINTS[sum % TINTS.length] ?? "green"
}
