import { plainName } from "@ferrune/platform/shared/foreign-text.ts"
import { parseCommented } from "./commented-json.ts"

/** The text of a locale's messages file, or nothing. */
export type ReadMessages = (locale: string) => string | undefined

type Messages = Readonly<Record<string, { readonly message: string }>>

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

const isMessages = (value: unknown): value is Messages =>
  isObject(value) && Object.values(value).every((entry) => isObject(entry) && typeof entry.message === "string")

export const parseMessages = (text: string | undefined): Messages | undefined => {
  try {
    const value: unknown = parseCommented(text ?? "null")
    return isMessages(value) ? value : undefined
  } catch {
    return undefined
  }
}

/** The locales whose messages are tried, the likeliest first. */
export const localesFor = (locale: string, fallback: string | undefined): ReadonlyArray<string> => {
  const wanted = locale.replace("-", "_")
  return [...new Set([wanted, wanted.replace(/_.*$/s, ""), fallback ?? ""])].filter((name) => name !== "")
}

const LISTS = ["permissions", "host_permissions", "content_scripts"]

/** A text of the manifest that may stand in the extension's messages. */
export const localized = (text: string, fallback: string | undefined, locale: string, read: ReadMessages): string => {
  const key = /^__MSG_(.+)__$/s.exec(text)?.[1]?.toLowerCase()
  if (key === undefined) return text
  for (const name of localesFor(locale, fallback)) {
    const found = Object.entries(parseMessages(read(name)) ?? {}).find(([other]) => other.toLowerCase() === key)
    if (found) return found[1].message
  }
  return text
}

/** What to call an extension; nothing when its manifest can't be read, or names nothing that can be seen. */
export const manifestName = (manifest: unknown, locale: string, read: ReadMessages): string | null => {
  if (!isObject(manifest) || LISTS.some((name) => !Array.isArray(manifest[name] ?? []))) return null
  const { name, default_locale: fallback } = manifest
  if (typeof name !== "string" || (fallback !== undefined && typeof fallback !== "string")) return null
  return plainName(localized(name, fallback, locale, read)) || null
}
