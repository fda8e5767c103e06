/*
 * Checks the filter that a `webRequest` listener hands over, and then tells for each request
 * whether that listener hears of it. `checkFilter` looks at `urls` alone and gives the same object
 * back.
 */
import { isPattern, matchesPattern } from "./match-pattern.ts"

/** Which requests a listener of `webRequest` wants to hear of. */
export interface RequestFilter {
  readonly urls: ReadonlyArray<string>
  readonly types?: ReadonlyArray<string>
  readonly tabId?: number
  readonly windowId?: number
}

interface Requested {
  readonly url: string
  readonly type: string
  readonly tabId: number
}

/** Fails as extensions expect it. */
export const checkFilter = (filter: unknown): RequestFilter => {
  const { urls } = (filter ?? {}) as { urls?: unknown }
  if (!Array.isArray(urls)) throw new TypeError("Missing required property 'urls'.")
  const bad = urls.find((url) => !isPattern(String(url)))
  if (bad !== undefined) throw new Error(`'${bad}' is not a valid URL pattern.`)
  return filter as RequestFilter
}

/**
 * A `types` or `tabId` that is absent lets every request through, and so does an empty `urls`. An
 * empty `types` fits none.
 */
export const fitsFilter = ({ urls, types, tabId }: RequestFilter, request: Requested): boolean =>
  (types?.includes(request.type) ?? true) &&
  (tabId ?? request.tabId) === request.tabId &&
  (urls.length === 0 || urls.some((pattern) => matchesPattern(pattern, request.url)))
