export interface SortedPatterns {
  /** Thousands of hosts fit into one text, in which they are quickly found. */
  readonly hosts: string
  readonly others: ReadonlyArray<string>
}

/** Which documents a script is meant for. */
export interface Condition {
  readonly matches: SortedPatterns
  readonly excludes: SortedPatterns
  readonly includeGlobs: ReadonlyArray<string>
  readonly excludeGlobs: ReadonlyArray<string>
  readonly isWidened: boolean
  readonly allFrames: boolean
  readonly blank: "None" | "About" | "Origin"
  /** The sites that are open to the extension, where that counts. */
  readonly open: SortedPatterns | null
}
