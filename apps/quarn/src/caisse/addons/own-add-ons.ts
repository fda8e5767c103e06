import type { TillEnvironment } from "../environment.ts"
import { runFormulas } from "./formulas/formulas.ts"
import { applyLayoutOptions } from "./layout-options.ts"
import { publishQuickBar } from "./quick-bar.ts"

/** Runs the till's own add-ons; each hands `qevPosExt` what registers it, or publishes a global of its own. */
const ADD_ONS: ReadonlyArray<(environment: TillEnvironment) => void> = [
  runFormulas,
  publishQuickBar,
  applyLayoutOptions,
]

export const registerAddOnModules = (environment: TillEnvironment): void => {
  for (const run of ADD_ONS) run(environment)
}
