/*
 * Chooses how pages are made from what EngineTrial provides. Without a trial every page comes from
 * the browser's own engine; otherwise the trial's form decides between handing pages to another
 * browser and showing both engines here.
 */
import { join } from "node:path"
import { EngineTrial } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { loadSaved } from "../../core/storage/saved-file.ts"
import { oneEngine, type PageEngines } from "./page-engines.ts"

/** Only where there is a second engine is anything of it loaded. */
export const pageEnginesOf = Effect.fnUntraced(function* (
  browser: Pick<
    Cores,
    | "engine"
    | "overlays"
    | "persistence"
    | "profiles"
    | "runFork"
    | "storage"
    | "tabs"
    | "userData"
    | "window"
    | "write"
  >,
): Effect.fn.Return<PageEngines> {
  const trial = yield* EngineTrial
  if (trial === undefined) return oneEngine(() => browser.engine)
  const { makeHybridPages, makeHandOff, savedSiteEngines } = yield* Effect.promise(() => import("./trial.ts"))
  if (trial.current !== "Hybrid") return makeHandOff(browser, trial)
  // Only the hybrid form reads and writes saved choices; the hand-off keeps its sites in memory.
  const choices = yield* loadSaved(browser.storage, browser.userData, savedSiteEngines)
  const save = (text: string) => browser.write(join(browser.userData, savedSiteEngines.name), text)
  return makeHybridPages(browser, trial, choices, save)
})
