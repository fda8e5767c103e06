/*
 * Chooses the engine that opens pages: Chromium alone, or Chromium joined with WebKit. The machine
 * is judged first, then the native module is looked for, and it is loaded only when both agree. A
 * failure while loading is logged and ends in Chromium alone, so the layer is still built.
 */
import { existsSync } from "node:fs"
import { createRequire } from "node:module"
import { release } from "node:os"
import { join } from "node:path"
import { Effect, Layer } from "effect"
import type { Environment } from "../process/environment.ts"
import { chromiumEngine } from "./chromium/chromium-engine.ts"
import { applicationName } from "./desktop/application.ts"

const MODULE = "embedded-webkit.node"
/** The kernel of the first macOS whose WebKit does. */
const OLDEST_KERNEL = 23

interface Machine {
  readonly platform: NodeJS.Platform
  readonly kernel: string
  readonly environment: Environment
  readonly isBeta: boolean
}

/**
 * A kernel of "23.1.0" counts as 23 and passes, "22.6.0" does not. `VESK_HYBRID` wins over the
 * beta default when set, so "0" turns WebKit off in a beta and "1" turns it on elsewhere.
 */
export const mayUseWebKit = ({ platform, kernel, environment, isBeta }: Machine): boolean =>
  platform === "darwin" &&
  Number.parseInt(kernel, 10) >= OLDEST_KERNEL &&
  (environment.VESK_HYBRID ?? (isBeta ? "1" : "0")) === "1"

const thisMachine = (): Machine => ({
  platform: process.platform,
  kernel: release(),
  environment: process.env,
  isBeta: applicationName(process.argv).endsWith("Beta"),
})

/** Chromium, and beside it WebKit where the system has it and the module for it is there. */
export const pageEngine = (root: string) =>
  Layer.unwrap(
    Effect.gen(function* () {
      const file = join(import.meta.dirname, "..", MODULE)
      if (!mayUseWebKit(thisMachine()) || !existsSync(file)) return chromiumEngine
      return yield* Effect.tryPromise(async () => {
        // Imported here so that a start with Chromium alone does not load it.
        const { connectWebKit } = await import("./webkit/hybrid.ts")
        return connectWebKit(createRequire(import.meta.url)(file), root, true)
      }).pipe(
        Effect.catch((cause) =>
          Effect.as(Effect.logError("Could not load WebKit; every site opens in Chromium", cause), chromiumEngine),
        ),
      )
    }),
  )
