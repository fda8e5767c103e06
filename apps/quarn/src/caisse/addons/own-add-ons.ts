import type { TillEnvironment } from "../environment.ts"
import { runFormulas } from "./formulas/formulas.ts"

/** Runs the till's own add-ons; each hands `qevPosExt` what registers it, or publishes a global of its own. */
const ADD_ONS: ReadonlyArray<(environment: TillEnvironment) => void> = [runFormulas]

export const registerAddOnModules = (environment: TillEnvironment): void => {
  for (const run of ADD_ONS) run(environment)
}
