import type { ContentScript } from "../manifest/manifest.ts"

/** A content script as `scripting` knows it. */
export interface RegisteredScript {
  readonly id: string
  readonly matches?: ReadonlyArray<string>
  readonly excludeMatches?: ReadonlyArray<string>
  readonly js?: ReadonlyArray<string>
  readonly css?: ReadonlyArray<string>
  readonly allFrames?: boolean
  readonly matchOriginAsFallback?: boolean
  readonly runAt?: string
  readonly world?: string
  readonly persistAcrossSessions?: boolean
}

/** Those of the manifest, in the same words. */
export const fromManifest = (
  script: ContentScript,
  index: number,
): RegisteredScript & Pick<ContentScript, "include_globs" | "exclude_globs"> => ({
  id: `manifest ${index}`,
  matches: script.matches ?? [],
  excludeMatches: script.exclude_matches ?? [],
  js: script.js ?? [],
  css: script.css ?? [],
  allFrames: script.all_frames === true,
  matchOriginAsFallback: script.match_origin_as_fallback === true || script.match_about_blank === true,
  runAt: script.run_at ?? "document_idle",
  world: script.world ?? "ISOLATED",
  ...(script.include_globs ? { include_globs: script.include_globs } : {}),
  ...(script.exclude_globs ? { exclude_globs: script.exclude_globs } : {}),
})
