import { createHash } from "node:crypto"
import type { ProfileId } from "@ferrune/protocol"

/** The data store of a profile: the same one for as long as the user's folder stays where it is. */
export const storeIdOf = (root: string, profile: ProfileId): string => {
  const digest = createHash("sha256").update(`${root}\0${profile}`).digest("hex")
  const variant = (Number.parseInt(digest.charAt(16), 16) % 4) + 8
  return [
    digest.slice(0, 8),
    digest.slice(8, 12),
    `4${digest.slice(13, 16)}`,
    `${variant.toString(16)}${digest.slice(17, 20)}`,
    digest.slice(20, 32),
  ].join("-")
}
