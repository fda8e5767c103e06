/*
 * Keeps and consults what the user decided for each site. Decisions are immutable lists with no
 * entry for "Ask", which is simply what a missing entry means. Changes return a new list through
 * `withSetting`, and `verdictFor` weighs a whole request against the list, along with grants that
 * hold only for now.
 */
import { type PermissionSetting, SITE_PERMISSIONS, type SitePermission, type SitePermissions } from "@ferrune/protocol"
import type { SitePermissionDecision as Decision } from "../state/records.ts"
import { savedDecisions } from "../storage/saved-profile-files.ts"

type Decisions = ReadonlyArray<Decision>
type Asking = ReadonlyArray<SitePermission>
/** Whether a permission is allowed for now, in the asking tab alone. */
type GrantedOnce = (permission: SitePermission) => boolean

export const {
  read: decodeDecisions,
  readable: decisionsReadable,
  write: encodeDecisions,
}: Pick<typeof savedDecisions, "read" | "readable" | "write"> = savedDecisions

/** The site that an address belongs to; null for addresses without one, such as "about:" and "file:". */
export const originOf = (url: string): string | null => {
  const address = URL.parse(url)
  if (address === null) return null
  // `URL` gives the origin "null" for this scheme, so it is put together from the host, and each
  // extension counts as a site of its own.
  if (address.protocol === "chrome-extension:" && address.host !== "") return `chrome-extension://${address.host}`
  // An opaque origin is the string "null", not the value; left as it is, all such addresses would
  // share one site's decisions.
  return address.origin === "null" ? null : address.origin
}

const settingFor = (decisions: Decisions, origin: string | null, permission: SitePermission) =>
  decisions.find((known) => known.origin === origin && known.permission === permission)?.setting ?? "Ask"

/**
 * Lists every known permission, with "Ask" for the undecided ones.
 */
export const permissionsFor = (decisions: Decisions, origin: string | null): SitePermissions =>
  Object.fromEntries(
    SITE_PERMISSIONS.map((permission) => [permission, settingFor(decisions, origin, permission)]),
  ) as SitePermissions

export const withSetting = (
  decisions: Decisions,
  origin: string,
  permission: SitePermission,
  setting: PermissionSetting,
): Decisions => {
  // The old decision goes first, so a site and permission have at most one entry, and a changed
  // one moves to the end.
  const others = decisions.filter((known) => known.origin !== origin || known.permission !== permission)
  return setting === "Ask" ? others : [...others, { origin, permission, setting }]
}

/**
 * Gives each permission of one request the same setting, in turn, and leaves the site's other
 * decisions alone.
 */
export const withAnswer = (
  decisions: Decisions,
  origin: string,
  permissions: Asking,
  setting: PermissionSetting,
): Decisions => permissions.reduce((known, permission) => withSetting(known, origin, permission, setting), decisions)

export const withoutOrigin = (decisions: Decisions, origin: string): Decisions =>
  decisions.filter((known) => known.origin !== origin)

/**
 * What the user still has to be asked: neither decided nor granted for now. Blocked permissions
 * don't appear here either, so an empty result alone doesn't mean that the request is allowed.
 */
export const undecided = (
  decisions: Decisions,
  origin: string,
  asked: Asking,
  grantedOnce: GrantedOnce = () => false,
): Asking =>
  asked.filter((permission) => settingFor(decisions, origin, permission) === "Ask" && !grantedOnce(permission))

/** A request is allowed or refused as a whole. */
export const verdictFor = (
  decisions: Decisions,
  origin: string,
  asked: Asking,
  grantedOnce?: GrantedOnce,
): PermissionSetting => {
  // Blocks are looked for first, since `undecided` passes over them: with the camera blocked and
  // the microphone allowed, the request would otherwise come out as "Allow".
  if (asked.some((permission) => settingFor(decisions, origin, permission) === "Block")) return "Block"
  return undecided(decisions, origin, asked, grantedOnce).length === 0 ? "Allow" : "Ask"
}
