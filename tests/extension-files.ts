import { mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"

/** Puts an extension where the default profile finds it at its next start. */
export const placeExtension = (
  profile: string,
  id: string,
  manifest: object,
  files: Readonly<Record<string, string>> = {},
): void => {
  const all = { ...files, "manifest.json": JSON.stringify({ manifest_version: 3, version: "1.0", ...manifest }) }
  for (const [name, text] of Object.entries(all)) {
    const place = join(profile, "Extensions", id, "1.0", name)
    mkdirSync(dirname(place), { recursive: true })
    writeFileSync(place, text)
  }
}
