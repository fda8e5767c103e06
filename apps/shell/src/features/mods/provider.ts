import type { SessionExtensions } from "@ferrune/engine"
import type { ExtensionInstall, ModView } from "@ferrune/protocol"

type Extensions = Pick<SessionExtensions, "provider" | "list">

const installed = (extensions: Extensions, id: string) => extensions.list().find((extension) => extension.id === id)

/** Adds to each mod that stands for an outside extension whether that is there. */
export const withProviderState = (
  mods: ReadonlyArray<ModView>,
  extensions: Extensions,
  install: ExtensionInstall | null,
): ReadonlyArray<ModView> => {
  // Most profiles have none, and a list that stays the same isn't looked through again.
  if (mods.every(({ manifest }) => manifest.provider === undefined)) return mods
  return mods.map((mod) => {
    if (mod.manifest.provider === undefined) return mod
    const target = extensions.provider(mod.manifest.provider)
    if (target === undefined) return { ...mod, providerState: "Unsupported" }
    const extension = installed(extensions, target.id)
    if (extension) return { ...mod, providerState: "Installed", providerVersion: extension.version }
    return { ...mod, providerState: install?.id === target.id ? install._tag : "Missing" }
  })
}

/** The extension that a mod stands for, when the action fits its state. */
export const providerTarget = (mod: ModView | undefined, action: "Install" | "Open", extensions: Extensions) => {
  if (!mod?.enabled || mod.manifest.provider === undefined) return undefined
  const target = extensions.provider(mod.manifest.provider)
  return target && (installed(extensions, target.id) !== undefined) === (action === "Open") ? target : undefined
}
