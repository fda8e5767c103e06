/*
 * Formats manifests for the editor and rewords decoder errors as sentences for its user.
 */
import type { ModManifest } from "@ferrune/protocol"

export const textOf = (manifest: ModManifest): string => JSON.stringify(manifest, null, 2)

const KINDS: Readonly<Record<string, string>> = {
  string: "a text",
  number: "a number",
  boolean: "true or false",
  array: "a list",
  object: "an object",
}

/** The decoder's message as a sentence, such as "commands[0].url is missing". */
export const sentenceOf = (message: string): string => {
  // Splits "Expected string at ["commands"][0]["title"]" into what and path; the path becomes
  // commands[0].title, giving "commands[0].title must be a text". Without a path, "The manifest"
  // is the subject.
  const [, what = "", path] = /^(.*?)(?:\s+at (\[.*\]))?$/s.exec(message) ?? []
  if (what === "Expected a valid JSON string") return "This isn't valid JSON"
  const place = path?.replace(/\["([^"]*)"\]/g, ".$1").replace(/^\./, "") ?? "The manifest"
  if (what === "Missing key") return `${place} is missing`
  if (what === "Expected no excess property") return `${place} isn't known`
  const wanted = what.replace(/^Expected /, "").replaceAll(" | ", " or ")
  return `${place} must be ${KINDS[wanted] ?? wanted}`
}
