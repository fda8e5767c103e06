import { existsSync } from "node:fs"
import { join } from "node:path"

/** The program that talks to USB security keys, beside the main script. There is one for macOS alone. */
const HELPER = join(import.meta.dirname, "..", "..", "vesk-security-key")

/** Nothing of it is loaded where there is no such program. */
export const loadSecurityKeys = async () => {
  if (process.platform !== "darwin" || !existsSync(HELPER)) return undefined
  const [{ promptWith, securityKeys }, { keyQuestion }] = await Promise.all([
    import("./host.ts"),
    import("./chromium-pages.ts"),
  ])
  const makeRunner = securityKeys(promptWith(HELPER))
  return {
    makeRunner,
    questionOf: (isDistrusted: (url: string) => boolean) => keyQuestion(makeRunner, isDistrusted),
  }
}
