/*
 * Answers `webNavigation` queries from the frames of the tab that the caller names, marking each
 * as without error, and with null where no such tab or frame is found.
 */
import type { ApiFunctions } from "./api.ts"

export const NAVIGATION_API: ApiFunctions = {
  "webNavigation.getFrame": ({ tabs }, { tabId = -1, frameId = 0 }: { tabId?: number; frameId?: number }) => {
    const frame = tabs
      .find(tabId)
      ?.frames()
      ?.find((one) => one.frameId === frameId)
    return frame ? { ...frame, errorOccurred: false } : null
  },
  "webNavigation.getAllFrames": ({ tabs }, { tabId }: { tabId: number }) =>
    tabs
      .find(tabId)
      ?.frames()
      ?.map((frame) => ({ ...frame, errorOccurred: false })) ?? null,
}
