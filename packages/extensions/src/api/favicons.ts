/*
 * Finds a page's icon in the profile and draws it at the size that an address asks for, with a
 * plain globe where there is none. The `favicon.read` call gives the same bytes as base64 to
 * extensions that have the permission.
 */
import { drawIcon } from "../files/drawn-icon.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"

const DEFAULT_SIZE = 16
const LARGEST = 256

/** For pages without an icon. */
const PLAIN = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="none" stroke="#5f6368">
  <circle cx="8" cy="8" r="6.5"/><ellipse cx="8" cy="8" rx="3" ry="6.5"/><path d="M1.5 8h13"/></svg>`

export type FaviconOf = (address: string) => Promise<Uint8Array>

/** Answers the addresses under which extensions find the icons of pages: `/_favicon/?pageUrl=…&size=…` */
export const faviconOf =
  ({ profile }: Pick<PartitionContext, "profile">): FaviconOf =>
  async (address) => {
    const { searchParams } = new URL(address)
    // A size that is missing, zero or no number becomes 16, and 512 is cut to 256.
    const size = Math.min(LARGEST, Number(searchParams.get("size")) || DEFAULT_SIZE)
    const found = await profile
      .favicon(searchParams.get("pageUrl") ?? searchParams.get("page_url") ?? "")
      .catch(() => undefined)
    const plain = Buffer.from(PLAIN)
    // A found icon may still turn out not to be drawable, and the plain one then takes its place
    // at the same size.
    return drawIcon(found ?? plain, size).catch(() => drawIcon(plain, size))
  }

export const faviconsApi = (find: FaviconOf): ApiFunctions => ({
  "favicon.read": async ({ extension }, address: string) => {
    if (!extension.has("favicon")) throw new Error('The "favicon" permission is needed.')
    return Buffer.from(await find(address)).toString("base64")
  },
})
