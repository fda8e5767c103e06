import type { ControlledFrame, NativePage, PageFrame } from "@ferrune/platform"
import { FILE_ADDRESS } from "../file-address.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { ExtensionTab } from "../tabs.ts"
import type { ApiFunctions } from "./api.ts"

const ERROR = "net::ERR_FAILED"

interface Start {
  readonly url: string
  readonly navigationType: string
}

/** How the frame came to its document, as far as Chromium says. */
const transitionOf = ({ url }: PageFrame, isMain: boolean, start: Start | undefined): object => {
  const { navigationType = "" } = start ?? {}
  const plain = (address: string) => address.replace(/#.*$/s, "")
  return {
    transitionType: !isMain ? "auto_subframe" : /^reload/.test(navigationType) ? "reload" : "link",
    transitionQualifiers: [
      ...(start && plain(start.url) !== plain(url) ? ["server_redirect"] : []),
      ...(/^history/.test(navigationType) ? ["forward_back"] : []),
    ],
  }
}

/** What `webNavigation` tells of the pages of a partition. */
export const makeNavigation = ({ tabs, worlds, all }: PartitionContext) => {
  const parentOf = (page: NativePage, frame: PageFrame): number => {
    const parent = page.frame?.tree.get(frame.parentId ?? "")
    return parent ? worlds.frameIdOf(page, parent) : -1
  }

  const describe = (page: NativePage, frame: PageFrame) => {
    const frameId = worlds.frameIdOf(page, frame)
    return {
      tabId: tabs.idOf(page),
      frameId,
      parentFrameId: parentOf(page, frame),
      frameType: frameId === 0 ? "outermost_frame" : "sub_frame",
      documentId: frame.document.id,
      documentLifecycle: "active",
      processId: -1,
      url: frameId === 0 ? page.url : frame.url,
    }
  }

  const tell = (name: string, page: NativePage, frame: PageFrame | undefined, more: object = {}) => {
    if (frame === undefined || FILE_ADDRESS.test(frame.url)) return
    const details = { ...describe(page, frame), timeStamp: Date.now(), ...more }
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
      if (info.unreachableUrl !== undefined) return tell("onErrorOccurred", page, frame, { error: ERROR })
      const { document } = frame
      tell("onCommitted", page, frame, transitionOf(frame, frame === tree.main, starts.get(frame)))
      void document.parsed.then(() => {
        if (!document.isHere) return
        tell("onDOMContentLoaded", page, frame)
        if (frame !== tree.main) tell("onCompleted", page, frame)
      })
    })
    session.on("Page.loadEventFired", async () => {
      const { document } = tree.main
      await document.parsed
      if (document.isHere) tell("onCompleted", page, tree.main)
    })
    tree.on("movedInPage", ({ frame, url }) => {
      const before = page.url
      const isFragment = url.replace(/#.*$/s, "") === before.replace(/#.*$/s, "") && url.includes("#")
      const name = isFragment ? "onReferenceFragmentUpdated" : "onHistoryStateUpdated"
      tell(name, page, frame, { url, transitionType: "link", transitionQualifiers: [] })
    })
  }

  /** A page of one tab opened another tab. */
  const opened = ({ id, page, row }: ExtensionTab, from: NativePage) => {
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

  const api: ApiFunctions = {
    "webNavigation.getFrame": (_, { tabId, frameId = 0 }: { tabId: number; frameId?: number }) => {
      const page = tabs.find(tabId)?.page
      const frame = page?.frame?.tree.all.find((one) => worlds.frameIdOf(page, one) === frameId)
      return page && frame ? { ...describe(page, frame), errorOccurred: false } : null
    },
    "webNavigation.getAllFrames": (_, { tabId }: { tabId: number }) => {
      const page = tabs.find(tabId)?.page
      const frames = page?.frame?.tree.all.filter(({ url }) => !FILE_ADDRESS.test(url))
      return (page && frames?.map((frame) => ({ ...describe(page, frame), errorOccurred: false }))) ?? null
    },
  }
  return { api, watch, opened }
}
