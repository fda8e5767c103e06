import type { Condition } from "../shared/condition.ts"
import type { ContentScript } from "../shared/manifest.ts"
import type { RegisteredScript } from "./registered-script.ts"
import type { UserScript } from "./user-script.ts"

export type ScriptSource = { readonly file: string } | { readonly code: string }

/** Where a script is meant to run. */
export interface Scope {
  readonly matches: ReadonlyArray<string>
  readonly excludeMatches: ReadonlyArray<string>
  readonly includeGlobs: ReadonlyArray<string>
  readonly excludeGlobs: ReadonlyArray<string>
  /** A glob opens further pages to it, instead of closing some of those that match. */
  readonly isWidenedByGlobs: boolean
  readonly allFrames: boolean
  /** Which documents without an address of their own it gets too: those of a page that matches, or of its origin. */
  readonly blank: Condition["blank"]
  /** Whether the extension has to be open to the page. */
  readonly needsHost: boolean
}

/** A script for pages: the manifest's, or one that the extension registered. */
export interface PageScript {
  readonly id: string
  readonly scope: Scope
  readonly sources: ReadonlyArray<ScriptSource>
  readonly css: ReadonlyArray<string>
  readonly runAt: string
  /** The page's own, the extension's, or one of the worlds for scripts of the user. */
  readonly world: "Main" | "Extension" | { readonly user: string }
}

const files = (paths: ReadonlyArray<string> = []) => paths.map((file) => ({ file }))

export const fromManifest = (script: ContentScript, index: number): PageScript => ({
  id: `manifest ${index}`,
  scope: {
    matches: script.matches ?? [],
    excludeMatches: script.exclude_matches ?? [],
    includeGlobs: script.include_globs ?? [],
    excludeGlobs: script.exclude_globs ?? [],
    isWidenedByGlobs: false,
    allFrames: script.all_frames === true,
    blank: script.match_origin_as_fallback ? "Origin" : script.match_about_blank ? "About" : "None",
    needsHost: false,
  },
  sources: files(script.js),
  css: script.css ?? [],
  runAt: script.run_at ?? "document_idle",
  world: script.world === "MAIN" ? "Main" : "Extension",
})

export const fromRegistered = (script: RegisteredScript): PageScript => ({
  id: `content ${script.id}`,
  scope: {
    matches: script.matches ?? [],
    excludeMatches: script.excludeMatches ?? [],
    includeGlobs: [],
    excludeGlobs: [],
    isWidenedByGlobs: false,
    allFrames: script.allFrames === true,
    blank: script.matchOriginAsFallback ? "Origin" : "None",
    needsHost: true,
  },
  sources: files(script.js),
  css: script.css ?? [],
  runAt: script.runAt ?? "document_idle",
  world: script.world === "MAIN" ? "Main" : "Extension",
})

export const fromUser = (script: UserScript): PageScript => ({
  id: `user ${script.id}`,
  scope: {
    matches: script.matches ?? [],
    excludeMatches: script.excludeMatches ?? [],
    includeGlobs: script.includeGlobs ?? [],
    excludeGlobs: script.excludeGlobs ?? [],
    isWidenedByGlobs: true,
    allFrames: script.allFrames === true,
    blank: "None",
    needsHost: true,
  },
  sources: script.js ?? [],
  css: [],
  runAt: script.runAt ?? "document_idle",
  world: script.world === "MAIN" ? "Main" : { user: script.worldId ?? "" },
})
