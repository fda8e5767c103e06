import { command, component } from "@ferrune/interface/runtime"
import type { VNode } from "preact"

type Workspace = typeof import("../workspace/index.ts")

const TRIES = 5
const PAUSE_MS = 200

let loaded: Workspace | undefined

/** The window has been drawn when the frame after its first one begins. */
const firstFrame = () => new Promise((begun) => requestAnimationFrame(() => requestAnimationFrame(begun)))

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
    await firstFrame()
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
