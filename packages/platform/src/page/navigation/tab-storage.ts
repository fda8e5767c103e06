import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

/**
 * Gives a tab's new page what its site had kept for the tab (`sessionStorage`), which Chromium forgets with the page before. Many
 * sites keep sign-ins there, so they find it before their first script runs.
 */
export const returnStorage = async ({ session, tree }: ControlledFrame, url: string, state = "{}"): Promise<void> => {
  const { stored } = JSON.parse(state) as { readonly stored?: string }
  const { origin = "null" } = URL.parse(url) ?? {}
  if (!stored || origin === "null") return
  const source = `if (window === top && origin === ${JSON.stringify(origin)} && sessionStorage.length === 0)
    for (const [name, value] of Object.entries(${stored})) sessionStorage.setItem(name, value)`
  const added = await unlessGone(
    session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName: DRIVER_WORLD }),
  )
  const stop = tree.on("navigated", ({ frame }) => {
    if (frame !== tree.main || !added) return
    stop()
    void unlessGone(session.send("Page.removeScriptToEvaluateOnNewDocument", added))
  })
}
