import { mkdirSync, readFileSync } from "node:fs"
import { rename, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import type { PanelSettings } from "@ferrune/extensions"
import { Option, Schema } from "effect"

const decode = Schema.decodeUnknownOption(
  Schema.fromJsonString(
    Schema.Record(
      Schema.String,
      Schema.Struct({
        path: Schema.optionalKey(Schema.String),
        enabled: Schema.Boolean,
        openOnActionClick: Schema.optionalKey(Schema.Boolean),
      }),
    ),
  ),
)

/** A private profile has no file. */
export const readSidePanels = (file: string | undefined): ReadonlyMap<string, PanelSettings> => {
  try {
    const saved = file === undefined ? {} : Option.getOrElse(decode(readFileSync(file, "utf8")), () => ({}))
    return new Map(Object.entries(saved))
  } catch {
    return new Map()
  }
}

let saving: Promise<unknown> = Promise.resolve()

export const saveSidePanels = (file: string | undefined, settings: ReadonlyMap<string, PanelSettings>): void => {
  if (file === undefined) return
  const text = JSON.stringify(Object.fromEntries(settings))
  saving = saving
    .then(async () => {
      mkdirSync(dirname(file), { recursive: true })
      await writeFile(`${file}.new`, text)
      await rename(`${file}.new`, file)
    })
    .catch((cause: unknown) => console.error("Side panels were not saved", cause))
}
