/*
 * Turns the manifests of the user's mods into results for the command bar, and scores them against
 * a text. The order of the mods in the state is kept here; ranking by score is left to the caller.
 */
import { type BrowserState, modProviderAction } from "@ferrune/protocol"
import { showsCommands } from "../../mods/index.ts"
import { fuzzyScore } from "../search/index.ts"
import type { PaletteResult } from "./result.ts"

export type ModResult = Extract<PaletteResult, { readonly _tag: "ModProvider" | "ModView" | "ModCommand" }>

/** What the user's mods can do by a command. */
export const modResults = ({ mods }: BrowserState): ReadonlyArray<ModResult> =>
  mods.filter(showsCommands).flatMap((mod): ReadonlyArray<ModResult> => {
    const { id, name, ui, commands = [] } = mod.manifest
    const provider = modProviderAction(mod)
    if (provider?.action !== undefined) {
      return [{ _tag: "ModProvider", id, title: provider.title, action: provider.action }]
    }
    // Reached only by a mod without a provider action: one that has such an action lists that
    // single result and none of its commands. Views come before links.
    return [
      ...(ui?.commands ?? []).map(
        ({ id: command, title, keywords = [] }) => ({ _tag: "ModView", id, name, command, title, keywords }) as const,
      ),
      ...commands.map(({ title, url }) => ({ _tag: "ModCommand", title, url, name }) as const),
    ]
  })

/**
 * A view can also be found by its mod's name or its keywords, joined into one text; the other
 * kinds go by title alone.
 */
export const scoreMod = (query: string, result: ModResult): number | null =>
  fuzzyScore(
    query,
    result._tag === "ModView" ? [result.title, result.name, ...result.keywords].join(" ") : result.title,
  )
