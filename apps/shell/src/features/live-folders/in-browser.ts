import { forEachEvent } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeGitHub } from "./github.ts"
import { makeLiveFolders } from "./live-folders.ts"

export const liveFoldersOf = (
  browser: Pick<Cores, "overlays" | "profiles" | "runFork" | "tabs" | "window" | "write">,
) => {
  const { write, runFork, window } = browser
  const liveFolders = makeLiveFolders({
    github: makeGitHub({ api: process.env.GITHUB_API_URL || undefined }),
    write,
    runFork,
    publish: window.publish,
    select: browser.tabs.select,
    showMenu: (...menu) => browser.overlays.showMenu(...menu),
    shownProfile: () => browser.profiles.shown,
    openTab: (owner, url) => {
      if (!window.tearingDown()) browser.tabs.open(owner, url, true, "Today")
    },
    urlOf: (id) => {
      const tab = browser.tabs.get(id)
      return tab && urlOf(tab)
    },
    ask: window.ask,
  })
  const follow = forEachEvent(
    window.host.events,
    ({ _tag }) => (_tag === "Focused" ? Effect.forkChild(liveFolders.refreshIfStale) : Effect.void),
    "Coming back to the window",
  )
  runFork(Effect.all([liveFolders.keepFresh, follow], { concurrency: "unbounded" }))
  return liveFolders
}
