import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"

const TRIES = 60
const PAUSE_MS = 100

/** Runs in the developer tools: shows a node of the inspected page, and says whether there was a page to show it of. */
const reveal = (backendNodeId: number): string => `(async () => {
  const sdk = await import("./core/sdk/sdk.js")
  const common = await import("./core/common/common.js")
  const target = sdk.TargetManager.TargetManager.instance().primaryPageTarget()
  if (!target) return false
  await common.Revealer.reveal(new sdk.DOMModel.DeferredDOMNode(target, ${backendNodeId}))
  return true
})()`

/** Chromium's developer tools for pages, each in a window of its own. */
export class DeveloperTools {
  readonly #devtools: () => DevTools
  readonly #open = new Map<NativePage, Promise<DevToolsSession>>()

  constructor(devtools: () => DevTools) {
    this.#devtools = devtools
  }

  isOpen(page: NativePage): boolean {
    return this.#open.has(page)
  }

  async open(page: NativePage): Promise<DevToolsSession | undefined> {
    const targetId = page.frame?.targetId
    if (targetId === undefined) return undefined
    const devtools = this.#devtools()
    // Asking again brings the window to the front.
    const opened = devtools.browser.send("Target.openDevTools", { targetId })
    const known = this.#open.get(page)
    if (known) return known
    const tools = opened.then((target) => devtools.attach(target.targetId))
    this.#open.set(page, tools)
    tools.then(
      (session) => session.closed.then(() => this.#open.delete(page)),
      () => this.#open.delete(page),
    )
    return tools
  }

  /** Shows the element at this point of the page. */
  async inspect(page: NativePage, x: number, y: number): Promise<void> {
    const session = page.frame?.session
    if (session === undefined) return
    await session.send("DOM.getDocument", { depth: 0 })
    const { backendNodeId } = await session.send("DOM.getNodeForLocation", { x: Math.round(x), y: Math.round(y) })
    const tools = await this.open(page)
    for (let tries = 0; tries < TRIES && tools && !tools.isClosed; tries++) {
      const expression = reveal(backendNodeId)
      const answer = await unlessGone(
        tools.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true }),
      )
      if (answer?.result.value === true) return
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
  }
}
