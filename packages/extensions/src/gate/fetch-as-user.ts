import type { SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { LeftOpenSites } from "../shared/session-fetch.ts"

/** With the profile's cookies, for as long as servers lead only to sites that the extension may reach. */
export const fetchAsUser = async (
  session: NativeSession,
  extension: LoadedExtension,
  url: string,
  options: SessionFetchOptions,
): Promise<WebAnswer | LeftOpenSites> => {
  let next: string | undefined
  const mayRequest = (step: string) => {
    if (!extension.reaches(step)) next = step
    return next === undefined
  }
  return session.fetch(url, { ...options, mayRequest }).catch((cause: unknown) => {
    if (next === undefined) throw cause
    return { next }
  })
}
