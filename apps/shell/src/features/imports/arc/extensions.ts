/*
 * Turns the text of a browser's preferences into a list of extensions, each with a display name,
 * an icon as a data URL and a flag that tells whether its id is already installed. arcExtensions
 * decodes the text, drops the entries that don't qualify, and has nameOf and iconOf work side by
 * side on the rest. Both reach an extension's files only through the caller's read. Text that
 * doesn't decode gives an empty list; a missing messages file leaves the raw name, and a missing
 * icon gives null.
 */
import type { ArcExtension } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { decodeJson } from "../../../core/storage/saved-file.ts"

const FROM_STORE = 1

const Manifest = Schema.Struct({
  name: Schema.String,
  default_locale: Schema.optionalKey(Schema.String),
  icons: Schema.optionalKey(Schema.Record(Schema.String, Schema.String)),
})

const decodePreferences = decodeJson(
  Schema.Struct({
    extensions: Schema.Struct({
      settings: Schema.Record(
        Schema.String,
        Schema.Struct({
          location: Schema.optionalKey(Schema.Finite),
          from_webstore: Schema.optionalKey(Schema.Boolean),
          path: Schema.optionalKey(Schema.String),
          manifest: Schema.optionalKey(Manifest),
        }),
      ),
    }),
  }),
)

const decodeMessages = decodeJson(Schema.Record(Schema.String, Schema.Struct({ message: Schema.String })))

/** Reads a file of an extension; nothing when it isn't there. */
type ReadExtensionFile = (...path: ReadonlyArray<string>) => Promise<Uint8Array | undefined>

const nameOf = async (
  folder: string,
  { name, default_locale = "en" }: typeof Manifest.Type,
  read: ReadExtensionFile,
) => {
  // A name such as __MSG_AppName__ is a key into the locale's messages. It is lowered here and
  // compared with lowered keys below, so it finds an entry called appname; any other name is
  // returned as it is.
  const key = /^__MSG_(.+)__$/.exec(name)?.[1]?.toLowerCase()
  if (key === undefined) return name
  const file = await read(folder, "_locales", default_locale, "messages.json")
  const messages = file && Option.getOrUndefined(decodeMessages(Buffer.from(file).toString()))
  const found = Object.entries(messages ?? {}).find(([known]) => known.toLowerCase() === key)
  return found?.[1].message ?? name
}

const iconOf = async (folder: string, { icons = {} }: typeof Manifest.Type, read: ReadExtensionFile) => {
  // Sizes are compared as numbers, so 128 comes before 48, which a comparison of strings would
  // reverse. Keys that aren't numbers are dropped first, as they would upset the order.
  const [largest] = Object.keys(icons)
    .filter((size) => Number.isFinite(Number(size)))
    .toSorted((a, b) => Number(b) - Number(a))
  const path = largest === undefined ? undefined : icons[largest]
  // Leading slashes go, so that /icons/128.png is read relative to the extension's folder.
  const file = path && (await read(folder, path.replace(/^\/+/, "")))
  return file ? `data:image/png;base64,${Buffer.from(file).toString("base64")}` : null
}

/** The extensions that came from the store, as the browser's own preferences list them. */
export const arcExtensions = async (
  preferences: string,
  read: ReadExtensionFile,
  installed: ReadonlySet<string>,
): Promise<ReadonlyArray<ArcExtension>> => {
  const settings = Option.getOrUndefined(decodePreferences(preferences))?.extensions.settings ?? {}
  const found = Object.entries(settings).map(async ([id, { location, from_webstore, path, manifest }]) => {
    // An empty array stands for a dropped entry and vanishes in the flat() below. A missing
    // from_webstore counts as false.
    if (location !== FROM_STORE || !from_webstore || manifest === undefined) return []
    const folder = path ?? id
    const [name, icon] = await Promise.all([nameOf(folder, manifest, read), iconOf(folder, manifest, read)])
    return [{ id, name, icon, installed: installed.has(id) }]
  })
  return (await Promise.all(found)).flat()
}
