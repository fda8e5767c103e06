import type { FetchStep, SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import type { LeftOpenSites } from "../shared/session-fetch.ts"
import type { LoadedExtension } from "./loaded-extension.ts"

/** With the profile's cookies, for as long as servers lead only to sites that the extension may reach. */
export const fetchAsUser = async (
  session: NativeSession,
  extension: LoadedExtension,
  url: string,
  options: SessionFetchOptions,
): Promise<WebAnswer | LeftOpenSites> => {
  let next: string | undefined
  const mayRequest = async (step: FetchStep) => {
    if (!extension.reaches(step.url)) next = step.url
    return next === undefined && (await options.mayRequest?.(step)) !== false
  }
  return session.fetch(url, { ...options, mayRequest }).catch((cause: unknown) => {
    if (next === undefined) throw cause
    return { next }
  })
}
