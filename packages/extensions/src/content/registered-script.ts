/** A content script as `scripting` knows it. */
export interface RegisteredScript {
  readonly id: string
  readonly matches?: ReadonlyArray<string>
  readonly excludeMatches?: ReadonlyArray<string>
  readonly js?: ReadonlyArray<string>
  readonly css?: ReadonlyArray<string>
  readonly allFrames?: boolean
  readonly matchOriginAsFallback?: boolean
  /**
   * Taken as `document_idle` when absent.
   */
  readonly runAt?: string
  /**
   * Only `MAIN` picks the page's own world; any other value, or none, means the extension's.
   */
  readonly world?: string
  readonly persistAcrossSessions?: boolean
}
