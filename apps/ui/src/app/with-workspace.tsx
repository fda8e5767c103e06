import { command, component } from "@ferrune/interface/runtime"
import type { VNode } from "preact"

type Workspace = typeof import("../workspace/index.ts")

const TRIES = 5
const PAUSE_MS = 200

let loaded: Workspace | undefined

const firstPaint = () =>
  new Promise<void>((painted) => {
    const look = (entries: PerformanceObserverEntryList, observer: PerformanceObserver) => {
      if (entries.getEntriesByName("first-contentful-paint").length === 0) return
      observer.disconnect()
      painted()
    }
    new PerformanceObserver(look).observe({ type: "paint", buffered: true })
  })

/** What is asked for just as a profile's first page loads can get lost. */
const load = async (tries = TRIES): Promise<Workspace> => {
  try {
    return await import("../workspace/index.ts")
  } catch (cause) {
    if (tries === 1) throw cause
    await new Promise((over) => setTimeout(over, PAUSE_MS))
    return load(tries - 1)
  }
}

const Load = command("app/LoadWorkspace", {
  run: async () => {
    await firstPaint()
    loaded = await load()
    return loaded
  },
})

type Args = { readonly waiting: VNode; readonly draw: (workspace: Workspace) => VNode }

/** Draws what needs the workspace's tools. Their code comes once the window is there, so no start waits for it. */
export const WithWorkspace = component<Args, Workspace | undefined, Workspace>({
  name: "WithWorkspace",
  init: () => (loaded === undefined ? [loaded, [Load({}, (workspace) => workspace)]] : [loaded]),
  update: (_, workspace) => [workspace],
  view: (workspace, _, { waiting, draw }) => (workspace === undefined ? waiting : draw(workspace)),
})
