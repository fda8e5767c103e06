/** What an extension's own page or worker wants to fetch. Bytes travel as base64 text. */
export interface SentFetch {
  readonly url: string
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
  readonly credentials: RequestCredentials
  readonly redirect: RequestRedirect
}

export interface FetchedAnswer {
  readonly url: string
  readonly status: number
  readonly statusText: string
  readonly headers: ReadonlyArray<readonly [string, string]>
  readonly body: string
}

/** The status of an answer that leads elsewhere, when the caller wants to know only that. */
export const REDIRECT_KEPT = 0

/** The request is to go on there without anything of the profile's. */
export interface LeftOpenSites {
  readonly next: string
}
