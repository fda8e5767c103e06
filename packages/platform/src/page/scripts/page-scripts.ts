import { randomUUID } from "node:crypto"
import { ownGlobalText } from "../../shared/own-global.ts"
import { COVER_SCRIPT, DRIVER_SCRIPT } from "./document-scripts.ts"

const SUCCESSION = randomUUID()

/**
 * Chromium may give a document a second world of the same name. The scripts in the first one would take keys and lose
 * them. Those of this world leave first, as the scripts that follow them take over what they were asked.
 */
export const END_OTHERS = `${ownGlobalText("ferrune")}?.leave(); window.dispatchEvent(new Event("${SUCCESSION}"));`

/** The world of our own scripts in every frame. */
export const DRIVER_WORLD = "ferrune"

export interface PageScript {
  /** `Main` is the page's own world, where the page can see and change what a script leaves behind. */
  readonly world: "Isolated" | "Main"
  readonly source: string
}

/** A script with the values that it declares. */
export const withValues = (values: Readonly<Record<string, unknown>>, script: string): string => {
  const declared = Object.entries(values).map(([name, value]) => `${name}=${JSON.stringify(value)}`)
  return `{const ${declared.join()};${script}}`
}

export const driverScript = (): PageScript => ({
  world: "Isolated",
  source: withValues({ SUCCESSION }, DRIVER_SCRIPT),
})

export const coverScript = (): PageScript => ({
  world: "Isolated",
  source: withValues({ SUCCESSION }, COVER_SCRIPT),
})
