import { Schema } from "effect"
import { ModManifest } from "./mod.ts"

export const ModSurface = Schema.Literals(["sidebar", "toolbar", "razaziVav", "newTab", "commands"])
export type ModSurface = typeof ModSurface.Type

/** The longest text that a mod's interface may share between its frames, in characters. */
export const MOD_STATE_LIMIT = 4096

/** The document in which every mod frame runs. */
export const WIDGET_URL = "vesk-widget://runtime/"

const installedFields = {
  manifest: ModManifest,
  enabled: Schema.Boolean,
  hidden: Schema.optionalKey(Schema.Array(ModSurface)),
}

export const InstalledMod = Schema.Struct(installedFields)
export type InstalledMod = typeof InstalledMod.Type

export const ModProviderState = Schema.Literals(["Unsupported", "Missing", "Installing", "Installed", "Failed"])
export type ModProviderState = typeof ModProviderState.Type

export const ModView = Schema.Struct({
  ...installedFields,
  instance: Schema.optionalKey(Schema.String),
  shared: Schema.optionalKey(Schema.String.check(Schema.isMaxLength(MOD_STATE_LIMIT))),
  providerState: Schema.optionalKey(ModProviderState),
  providerVersion: Schema.optionalKey(Schema.String),
  rows: Schema.Array(Schema.Struct({ text: Schema.String, url: Schema.NullOr(Schema.String) })),
  status: Schema.Literals(["Ready", "Loading", "Failed"]),
})
export type ModView = typeof ModView.Type

export const hasModSurface = (manifest: ModManifest, surface: ModSurface): boolean =>
  manifest.ui?.[surface] !== undefined || (surface === "commands" && manifest.commands !== undefined)

export type ModUiCommand = NonNullable<NonNullable<ModManifest["ui"]>["commands"]>[number]

export const modCommand = (mod: InstalledMod | undefined, command: string): ModUiCommand | undefined =>
  mod?.enabled && !mod.hidden?.includes("commands")
    ? mod.manifest.ui?.commands?.find((entry) => entry.id === command)
    : undefined

export interface ModProviderAction {
  readonly title: string
  readonly action?: "Install" | "Open"
}

export const modProviderAction = (mod: ModView): ModProviderAction | undefined => {
  if (!mod.enabled || mod.manifest.provider === undefined) return undefined
  const { name } = mod.manifest
  switch (mod.providerState) {
    case "Installed":
      return { title: `Open ${name}`, action: "Open" }
    case "Missing":
      return { title: `Install ${name}`, action: "Install" }
    case "Failed":
      return { title: `Retry installing ${name}`, action: "Install" }
    case "Installing":
      return { title: `Installing ${name}…` }
    default:
      return { title: `${name} unavailable` }
  }
}
