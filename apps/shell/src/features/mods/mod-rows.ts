import { MOD_FIELD, type ModManifest, type ModView, modLink } from "@ferrune/protocol"

const LONGEST_VALUE = 2048
const LONGEST_TEXT = 240
/** Line breaks and bidirectional controls would disguise the text around them. */
const DISGUISES = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu

type Json = Readonly<Record<string, unknown>> | ReadonlyArray<unknown>

const isJson = (value: unknown): value is Json => typeof value === "object" && value !== null

const step = (value: unknown, key: string): unknown => {
  if (!isJson(value) || !Object.hasOwn(value, key)) return undefined
  if (Array.isArray(value) && !/^\d+$/.test(key)) return undefined
  return (value as Readonly<Record<string, unknown>>)[key]
}

/** A text, number or truth value inside the feed; anything else is empty. */
const fieldOf = (feed: unknown, path: string): string => {
  const value = path.split(".").reduce(step, feed)
  return isJson(value) || value == null ? "" : String(value).slice(0, LONGEST_VALUE)
}

/** A text in which one field is missing says nothing. */
const fill = (text: string, feed: unknown): string => {
  const missing = [...text.matchAll(MOD_FIELD)].some(([, path = ""]) => fieldOf(feed, path) === "")
  return missing ? "" : text.replace(MOD_FIELD, (_, path: string) => fieldOf(feed, path))
}

/** The rows that a mod shows in the sidebar, filled from its feed when it has one. */
export const modRows = ({ sidebar }: ModManifest, feed?: unknown): ModView["rows"] => {
  const filled = (text: string) => (sidebar?.source === undefined ? text : fill(text, feed))
  return (sidebar?.rows ?? []).flatMap((row) => {
    const text = filled(row.text).replace(DISGUISES, " ").trim().slice(0, LONGEST_TEXT)
    return text === "" ? [] : [{ text, url: row.url === undefined ? null : modLink(filled(row.url)) }]
  })
}
