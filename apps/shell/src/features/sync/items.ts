/*
 * Defines what may be shared between devices and how it is named, checked and compared. Each item
 * has a key, and a mutation pairs that key with a new value or with null. Outgoing edits come from
 * comparing two lists of items by key, and pass the same validation as mutations read from a
 * journal. Equality rests on one canonical text, so the order of an object's fields doesn't count.
 */
import {
  AddressBarPlace,
  DEFAULT_PROFILE_ID,
  FolderId,
  PRESET_THEMES,
  PRIVATE_THEME_ID,
  ProfileIcon,
  ProfileId,
  RadedPreferences,
  Theme,
  ThemeId,
} from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { refuse } from "./problem.ts"

const UUID = "[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"
export const DEVICE_ID = new RegExp(`^${UUID}$`)
/**
 * Like NODE_ID it admits no slash, so keys built from these ids can be split at "/" again.
 */
const PUBLIC_ID = new RegExp(`^(?:default|[0-9a-f]{8}|${UUID})$`)
const NODE_ID = /^[\w-]{1,128}$/

const MAX_URL_LENGTH = 16_384
/**
 * Most words match anywhere in a name, so "access_token" is caught. "code" and "auth" must be the
 * whole name, so "postcode" passes.
 */
const SECRET_KEY = /token|password|passwd|secret|signature|session|credential|api[_-]?key|^(?:code|auth)$/i

/** Whether the address may leave this device: one that could sign somebody in may not. */
export const portableUrl = (text: string): boolean => {
  // The length is checked first, so an overlong text is never parsed. Both that and an unreadable
  // address end as null and are refused.
  const url = text.length <= MAX_URL_LENGTH ? URL.parse(text) : null
  if (url === null || !/^https?:$/.test(url.protocol) || url.username !== "" || url.password !== "") return false
  // The fragment is read like a query, since sign-in pages can return values there:
  // "#access_token=x" gives the key "access_token".
  const keys = [...url.searchParams.keys(), ...new URLSearchParams(url.hash.slice(1)).keys()]
  return !keys.some((key) => SECRET_KEY.test(key))
}

/**
 * Preset themes and the private one are excluded, so that sync can neither replace nor delete
 * them.
 */
const isOwnThemeId = (id: string) => id !== "" && id !== PRIVATE_THEME_ID && PRESET_THEMES.every((own) => own.id !== id)

const PublicId = ProfileId.check(Schema.isPattern(PUBLIC_ID))
const SharedFolderId = FolderId.check(Schema.isPattern(NODE_ID))
const MAX_LABEL_LENGTH = 1024
const Label = Schema.String.check(Schema.isMaxLength(MAX_LABEL_LENGTH))

/** A name from an import can be of any length, and must not keep everything else from being shared. */
export const labelOf = (name: string): string => name.slice(0, MAX_LABEL_LENGTH)

export const Item = Schema.TaggedUnion({
  Profile: { id: PublicId, name: Label, icon: ProfileIcon },
  Appearance: {
    id: PublicId,
    themeId: ThemeId.check(Schema.makeFilter((id) => id !== PRIVATE_THEME_ID)),
    orbit: Schema.optionalKey(RadedPreferences),
  },
  Theme: { theme: Theme.check(Schema.makeFilter(({ origin, id }) => origin !== "Preset" && isOwnThemeId(id))) },
  Folder: { profile: PublicId, id: SharedFolderId, name: Label, collapsed: Schema.Boolean },
  Pin: {
    profile: PublicId,
    id: Schema.String.check(Schema.isPattern(DEVICE_ID)),
    url: Schema.String.check(Schema.makeFilter(portableUrl)),
    name: Schema.NullOr(Label),
  },
  Position: {
    profile: PublicId,
    id: Schema.String.check(Schema.isPattern(NODE_ID)),
    parent: Schema.NullOr(SharedFolderId),
    at: Schema.Int.check(Schema.isGreaterThanOrEqualTo(0)),
  },
  AddressBar: { place: AddressBarPlace },
  ConfirmQuit: { confirm: Schema.Boolean },
})
export type Item = typeof Item.Type
export type ItemOf<Tag extends Item["_tag"]> = Extract<Item, { readonly _tag: Tag }>

/** Null deletes. */
const Mutation = Schema.Struct({ key: Schema.String, value: Schema.NullOr(Item) })
export type Mutation = typeof Mutation.Type

/**
 * Deletions vanish, because null becomes an empty list that flatMap drops.
 */
export const itemsIn = (mutations: ReadonlyArray<Mutation>): ReadonlyArray<Item> =>
  mutations.flatMap(({ value }) => value ?? [])

/**
 * The key names the thing and not its content: a renamed folder keeps "folder/default/x". Pins and
 * positions differ in their prefix, so one id can have both.
 */
export const itemKey = (item: Item): string => {
  switch (item._tag) {
    case "Profile":
    case "Appearance":
      return `${item._tag.toLowerCase()}/${item.id}`
    case "Theme":
      return `theme/${item.theme.id}`
    case "Folder":
    case "Pin":
    case "Position":
      return `${item._tag.toLowerCase()}/${item.profile}/${item.id}`
    case "AddressBar":
      return "addressBar"
    case "ConfirmQuit":
      return "confirmQuit"
  }
}

export const ownerOf = (item: Item): ProfileId | undefined => {
  // Must come first: folders, pins and positions also have an id of their own, which isn't the
  // profile's. Themes and the browser-wide settings belong to no profile.
  if ("profile" in item) return item.profile
  return "id" in item ? item.id : undefined
}

/**
 * JSON.stringify calls this for nested values too, so objects are sorted at each depth: {b: 1, a:
 * 2} becomes {"a":2,"b":1}. Arrays keep their order.
 */
const withSortedKeys = (_: string, value: unknown): unknown =>
  typeof value === "object" && value !== null && !Array.isArray(value)
    ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
    : value

/** Equal values have one text, on every device. */
export const canonical = (value: unknown): string => JSON.stringify(value, withSortedKeys)

const sameItem = (a: Item, b: Item): boolean => canonical(a) === canonical(b)
/**
 * Order counts here, so both lists must be built in the same way.
 */
export const sameItems = (a: ReadonlyArray<Item>, b: ReadonlyArray<Item>): boolean => canonical(a) === canonical(b)

/**
 * On a repeated key the last item wins; validate uses the smaller size of the map to find such
 * repeats.
 */
export const byKey = (items: ReadonlyArray<Item>): Map<string, Item> =>
  new Map(items.map((item) => [itemKey(item), item]))

/**
 * With no value to check, the key alone must prove that the deletion is allowed.
 */
export const validDeletion = (key: string): boolean => {
  if (key.startsWith("theme/")) return isOwnThemeId(key.slice("theme/".length))
  // "addressBar" has no second part, so the empty default fails the pattern and the setting can't
  // be deleted. "pin/default/x/y" fails because of its extra part.
  const [kind, profile = "", child, ...more] = key.split("/")
  if (more.length > 0 || !PUBLIC_ID.test(profile)) return false
  // The default profile can't be deleted, but its appearance can.
  if (child === undefined) return kind === "appearance" || (kind === "profile" && profile !== DEFAULT_PROFILE_ID)
  return kind === "pin" ? DEVICE_ID.test(child) : (kind === "folder" || kind === "position") && NODE_ID.test(child)
}

const invalid = () => refuse("Invalid sync data")
const decodeMutation = Schema.decodeUnknownOption(Mutation)
const decodeItems = Schema.decodeUnknownOption(Schema.Array(Item))

export const validateMutation = (unchecked: unknown): Mutation => {
  const mutation = Option.getOrElse(decodeMutation(unchecked), invalid)
  const { key, value } = mutation
  // A value must produce the very key it is filed under, or an entry could change one thing in the
  // name of another.
  return (value === null ? validDeletion(key) : itemKey(value) === key) ? mutation : invalid()
}

export const validate = (unchecked: ReadonlyArray<Item>): ReadonlyArray<Item> => {
  const items = Option.getOrElse(decodeItems(unchecked), invalid)
  return byKey(items).size === items.length ? items : invalid()
}

/** What this device changed. Before its first exchange it only adds what the others don't have. */
export const editsSince = (
  before: ReadonlyArray<Item> | undefined,
  current: ReadonlyArray<Item>,
  existing: { readonly has: (key: string) => boolean },
  retired: ReadonlySet<string>,
): ReadonlyArray<Mutation> => {
  const [earlier, now] = [byKey(before ?? []), byKey(validate(current))]
  // Goes over the keys of both lists. With A and B before, and a changed A and a new C now, it
  // gives the new A, null for B, and C.
  return [...new Map([...earlier, ...now])].flatMap(([key, item]) => {
    const [previous, value] = [earlier.get(key), now.get(key) ?? null]
    if (previous !== undefined && value !== null && sameItem(previous, value)) return []
    // Nothing more is written for a profile that was deleted on any device. Before the first
    // exchange, a key that the vault already has keeps the vault's value.
    if (retired.has(ownerOf(item) ?? "") || (before === undefined && existing.has(key))) return []
    return validateMutation({ key, value })
  })
}
