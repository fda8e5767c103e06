/*
 * Turns a customer's sizes and brands into short texts for the chip, the payment box and the
 * search list. Blank entries are dropped first, so a missing or empty profile gives an empty
 * string, which callers use to leave the part out.
 */
import type { Client, ClientProfile } from "../records/client.ts"

const KINDS: Readonly<Record<string, string>> = { haut: "Haut", bas: "Bas", pointure: "Pointure" }

/**
 * A kind without a label just gets a capital: "ceinture" becomes "Ceinture".
 */
const kindLabel = (kind: string): string => KINDS[kind] ?? kind.charAt(0).toUpperCase() + kind.slice(1)

/**
 * Sizes may be numbers or null, so each is made a trimmed string before blanks are removed.
 */
const known = ({ sizes = {} }: ClientProfile): ReadonlyArray<readonly [kind: string, size: string]> =>
  Object.entries(sizes)
    .map(([kind, size]) => [kind, String(size ?? "").trim()] as const)
    .filter(([, size]) => size !== "")

/** "Haut M · Pointure 42" */
export const sizesText = (profile: ClientProfile | undefined): string =>
  known(profile ?? {})
    .map(([kind, size]) => `${kindLabel(kind)} ${size}`)
    .join(" · ")

export const sizeValues = (profile: ClientProfile | undefined): string =>
  known(profile ?? {})
    .map(([, size]) => size)
    .join(" · ")

/**
 * Blanks go before the cut, so they take none of the four places.
 */
export const brandsText = (profile: ClientProfile | undefined): string =>
  (profile?.brands ?? [])
    .map((brand) => String(brand ?? "").trim())
    .filter((brand) => brand !== "")
    .slice(0, 4)
    .join(", ")

/** What a shop assistant wants to know of the customer. */
export const profileText = ({ profile }: Client): string => {
  const [sizes, brands] = [sizesText(profile), brandsText(profile)]
  return [sizes && `Tailles : ${sizes}`, brands && `Marques : ${brands}`].filter(Boolean).join(" · ")
}
