import { Layer } from "effect"
import { DevToolsSession } from "../../packages/platform/src/devtools.ts"
import { Shortcuts } from "../../packages/platform/src/keyboard/shortcuts.ts"

export type Outcome = "ours" | "chromium"

const tell = (outcome: Outcome) => void process.send?.(outcome)

const { set } = Shortcuts.prototype
Shortcuts.prototype.set = function (shortcuts) {
  const counted = shortcuts.map(({ accelerator }) => ({ accelerator, run: () => tell("ours") }))
  set.call(this, counted)
}

const { receive } = DevToolsSession.prototype
DevToolsSession.prototype.receive = function (method, params) {
  const event = params as { url: string; navigationType: string; targetInfo: { url: string } }
  const reloadsWindow =
    method === "Page.frameStartedNavigating" && event.url.includes("/host/") && /^reload/.test(event.navigationType)
  const opensWindow = method === "Target.targetCreated" && !this.id && !event.targetInfo.url.includes("/host/")
  if (reloadsWindow || opensWindow) tell("chromium")
  receive.call(this, method, params)
}

/** With this module in the main process, shortcuts are counted instead of run, and so is what Chromium does for a key. */
export const countKeys = Layer.empty
