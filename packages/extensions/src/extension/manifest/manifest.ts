import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { flag, isObject, list, members, oneOf, type Read, table, text, written } from "../../shape.ts"
import type { Manifest } from "../../shared/manifest.ts"
import { plainPattern } from "../../shared/match-pattern.ts"
import { isHost } from "../loaded-extension.ts"
import { parseCommented } from "./commented-json.ts"

const texts = list(text)

const OWN = "https://own.invalid"
/** A file of the extension's own. No address leads out of its origin upwards, but a path does lead out of its folder. */
const own = written((path) => {
  const isWithin = URL.parse(path, `${OWN}/`)?.origin === OWN && !/(^|[/\\])\.\.([/\\]|$)/.test(path)
  return isWithin ? path.toWellFormed() : undefined
})
const patterns = list(written(plainPattern))

/** Chromium passes over sites that it can't read, and gives nothing for them. */
const rights =
  (isSite: (right: string) => boolean): Read =>
  (value, place) =>
    (texts(value, place) as ReadonlyArray<string>).flatMap((one) => (isSite(one) ? (plainPattern(one) ?? []) : one))
const [named, sites] = [rights(isHost), rights(() => true)]

const readMembers = members({
  name: text,
  short_name: text,
  version: text,
  version_name: text,
  description: text,
  homepage_url: text,
  key: text,
  default_locale: text,
  minimum_chrome_version: text,
  icons: table(text),
  background: members({ service_worker: own, type: oneOf("classic", "module") }),
  action: members({
    default_icon: (value, place) => (isObject(value) ? table(text) : text)(value, place),
    default_title: text,
    default_popup: own,
  }),
  commands: table(members({ description: text })),
  permissions: named,
  optional_permissions: named,
  host_permissions: sites,
  optional_host_permissions: sites,
  content_scripts: list(
    members({
      matches: patterns,
      exclude_matches: patterns,
      include_globs: texts,
      exclude_globs: texts,
      js: texts,
      css: texts,
      all_frames: flag,
      match_about_blank: flag,
      match_origin_as_fallback: flag,
      run_at: oneOf("document_start", "document_end", "document_idle"),
      world: oneOf("ISOLATED", "MAIN"),
    }),
  ),
  declarative_net_request: members({ rule_resources: list(members({ id: text, enabled: flag, path: text })) }),
  options_page: own,
  options_ui: members({ page: own }),
  externally_connectable: members({ ids: texts, matches: texts }),
  side_panel: members({ default_path: own }),
  sandbox: members({ pages: texts }),
  content_security_policy: members({ extension_pages: text, sandbox: text }),
  web_accessible_resources: list(members({ resources: texts, matches: texts, extension_ids: texts })),
})

/**
 * Fails with a sentence for the user when the extension can't run here. All that asks about an extension and all that runs it
 * goes by what this gives, so nothing in it can be read in two ways.
 */
export const readManifest = (json: string): Manifest => {
  const manifest = parseCommented(json)
  if (!isObject(manifest)) throw new Error("Its manifest is damaged")
  if (manifest.manifest_version !== 3) throw new Error("It was made for older browsers")
  if (
    typeof manifest.name !== "string" ||
    typeof manifest.version !== "string" ||
    !/^\d+(\.\d+){0,3}$/.test(manifest.version)
  )
    throw new Error("Its manifest lacks a name or a version")
  return readMembers(manifest, "") as Manifest
}

export const manifestIn = async (folder: string): Promise<Manifest> =>
  readManifest(await readFile(join(folder, "manifest.json"), "utf8"))
