import type { HeaderChange, RuledRequest } from "./rule.ts"

/** How a rule was applied, for counts and badges. */
export interface AppliedRule {
  readonly frame: string
  readonly extension: string
  readonly set: string
  readonly rule: number
  /** Not when it let the request pass. */
  readonly isAction: boolean
  readonly blocks: boolean
  /** The page's next document comes of this request. */
  readonly bringsDocument: boolean
  readonly request: Pick<RuledRequest, "url" | "method" | "type" | "asker"> & { readonly requestId: string }
}

export interface RulesOwner {
  readonly partition: string
  readonly extension: string
}

/** What an extension's worker or page fetches. */
export interface OwnRequest extends RulesOwner {
  readonly url: string
  readonly method: string
  /** The number of the page that it lies in. */
  readonly page?: number | undefined
}

/** What the extension's own rules make of that. */
export interface OwnJudgement {
  readonly isBlocked: boolean
  readonly request: ReadonlyArray<HeaderChange>
  readonly answer: ReadonlyArray<HeaderChange>
}

/** What an extension may do to requests and pages. */
export interface RulesReach extends RulesOwner {
  /** The sites on which it may do more than block, as patterns. */
  readonly sites: ReadonlyArray<string>
  /** Elsewhere it may not even block. */
  readonly needsSites: boolean
  /** Pages, each with an origin that is such a site there. */
  readonly called: ReadonlyArray<readonly [page: number, origin: string]>
  /** Where it may add something to pages, as patterns. */
  readonly visited: ReadonlyArray<string>
  /** What stands for it where web pages load its files. */
  readonly alias: string
}
