/*
 * Makes `webNavigation` events of what a page's frames report. In `watch`, the session announces a
 * start, which is kept by frame until the tree says that the frame has navigated; then the commit
 * or the error is told, and the later steps follow as the document is parsed and loaded. `opened`
 * stands apart and tells of a tab that a page opened.
 */
import type { ControlledFrame, NativePage, PageFrame } from "@ferrune/platform"
import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import { FILE_ADDRESS } from "../extension/file-address.ts"
import { describeFrame } from "../gate/frame-details.ts"
import type { ExtensionTab } from "../gate/tabs.ts"
import type { WholePartition } from "../gate/whole-partition.ts"

const ERROR = "net::ERR_FAILED"

interface Start {
  /**
   * The address that was asked for, which may differ from the one where the frame arrived.
   */
  readonly url: string
  readonly navigationType: string
}

/** How the frame came to its document, as far as Chromium says. */
const transitionOf = ({ url }: PageFrame, isMain: boolean, start: Start | undefined): object => {
  // A start for `/a` that arrives at `/b` counts as a redirect by the server; one that arrives at
  // `/a#x` doesn't, as fragments are cut off first. Without a known start there are no qualifiers.
  const { navigationType = "" } = start ?? {}
  return {
    transitionType: !isMain ? "auto_subframe" : /^reload/.test(navigationType) ? "reload" : "link",
    transitionQualifiers: [
      ...(start && withoutFragment(start.url) !== withoutFragment(url) ? ["server_redirect"] : []),
      ...(/^history/.test(navigationType) ? ["forward_back"] : []),
    ],
  }
}

/** What `webNavigation` tells of the pages of a partition. */
export const makeNavigationEvents = (places: Pick<WholePartition, "tabs" | "worlds" | "all">) => {
  const { tabs, all } = places

  const tell = (name: string, page: NativePage, frame: PageFrame | undefined, more: object = {}) => {
    if (frame === undefined || FILE_ADDRESS.test(frame.url)) return
    // `more` comes last, so that an event can name the next address while the frame still has the
    // one before.
    const details = { ...describeFrame(places, page, frame), timeStamp: Date.now(), ...more }
    for (const extension of all()) if (extension.has("webNavigation")) extension.tell(`webNavigation.${name}`, details)
  }

  const watch = (page: NativePage, { tree, session }: ControlledFrame) => {
    const starts = new WeakMap<PageFrame, Start>()
    session.on("Page.frameStartedNavigating", ({ frameId, url, navigationType }) => {
      const frame = tree.get(frameId)
      if (frame) starts.set(frame, { url, navigationType })
      if (!/samedocument/i.test(navigationType) && /^(https?|file):/.test(url))
        tell("onBeforeNavigate", page, frame, { url })
    })
    tree.on("navigated", ({ frame, info }) => {
      if (frame.url === "" || frame.url.startsWith("about:blank#")) return
      // The page itself hears of it later, and is still at the address before.
      const url = page.pages.toShown(frame.url)
      if (info.unreachableUrl !== undefined) return tell("onErrorOccurred", page, frame, { url, error: ERROR })
      const { document } = frame
      tell("onCommitted", page, frame, { url, ...transitionOf(frame, frame === tree.main, starts.get(frame)) })
      void document.parsed.then(() => {
        // The frame may have gone on to another document while this one was parsed.
        if (!document.isHere) return
        tell("onDOMContentLoaded", page, frame)
        // A frame inside the page is complete once parsed; the main one waits for its load event
        // below.
        if (frame !== tree.main) tell("onCompleted", page, frame)
      })
    })
    session.on("Page.loadEventFired", async () => {
      const { document } = tree.main
      await document.parsed
      if (document.isHere) tell("onCompleted", page, tree.main)
    })
    tree.on("movedInPage", ({ frame, url }) => {
      const before = page.here
      // From `/a#x` to `/a#y` only the fragment changes. From `/a#x` to `/a` no `#` is left, so
      // that counts as a change of history.
      const isFragment = withoutFragment(url) === withoutFragment(before) && url.includes("#")
      const name = isFragment ? "onReferenceFragmentUpdated" : "onHistoryStateUpdated"
      tell(name, page, frame, { url, transitionType: "link", transitionQualifiers: [] })
    })
  }

  /** A page of one tab opened another tab. */
  const opened = ({ id, page, row }: ExtensionTab, from: NativePage) => {
    // Without a page, or while its address is still empty, the row's address is told.
    const details = {
      sourceTabId: tabs.idOf(from),
      sourceFrameId: 0,
      sourceProcessId: -1,
      tabId: id,
      url: page?.url || row?.url,
      timeStamp: Date.now(),
    }
    for (const extension of all())
      if (extension.has("webNavigation")) extension.tell("webNavigation.onCreatedNavigationTarget", details)
  }

  return { watch, opened }
}
