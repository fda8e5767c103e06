import { forEachEvent } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../../core/context.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeGitHub } from "./github.ts"
import { makeLiveFolders } from "./live-folders.ts"

export const liveFoldersOf = (browser: BrowserContext) => {
  const { write, runFork, publish, window, desktop } = browser
  const liveFolders = makeLiveFolders({
    github: makeGitHub({ api: process.env.GITHUB_API_URL || undefined }),
    write,
    runFork,
    publish,
    select: browser.select,
    showMenu: browser.overlays.showMenu,
    shownProfile: () => browser.profile,
    openTab: (owner, url) => {
      if (!browser.tearingDown()) browser.openTab(owner, url, true, "Today")
    },
    urlOf: (id) => {
      const tab = browser.tabs.get(id)
      return tab && urlOf(tab)
    },
    ask: (box) => desktop.ask(window, box),
  })
  const follow = forEachEvent(
    window.events,
    ({ _tag }) => (_tag === "Focused" ? Effect.forkChild(liveFolders.refreshIfStale) : Effect.void),
    "Coming back to the window",
  )
  runFork(Effect.all([liveFolders.keepFresh, follow], { concurrency: "unbounded" }))
  return liveFolders
}
