import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { Manifest } from "../../shared/manifest.ts"
import { parseCommented } from "./commented-json.ts"

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

const LISTS = ["permissions", "optional_permissions", "host_permissions", "optional_host_permissions"]
const OBJECTS = [
  "icons",
  "background",
  "action",
  "commands",
  "declarative_net_request",
  "options_ui",
  "side_panel",
  "externally_connectable",
]

/** Fails with a sentence for the user when the extension can't run here. */
export const readManifest = (text: string): Manifest => {
  const manifest = parseCommented(text)
  if (!isObject(manifest)) throw new Error("Its manifest is damaged")
  if (manifest.manifest_version !== 3) throw new Error("It was made for older browsers")
  if (
    typeof manifest.name !== "string" ||
    typeof manifest.version !== "string" ||
    !/^\d+(\.\d+){0,3}$/.test(manifest.version)
  )
    throw new Error("Its manifest lacks a name or a version")
  const isText = (value: unknown) => typeof value === "string"
  for (const name of LISTS)
    if (manifest[name] !== undefined && !(Array.isArray(manifest[name]) && manifest[name].every(isText)))
      throw new Error(`Its manifest has a damaged list: ${name}`)
  for (const name of OBJECTS)
    if (manifest[name] !== undefined && !isObject(manifest[name])) throw new Error(`Its manifest is damaged at ${name}`)
  return manifest as unknown as Manifest
}

export const manifestIn = async (folder: string): Promise<Manifest> =>
  readManifest(await readFile(join(folder, "manifest.json"), "utf8"))
