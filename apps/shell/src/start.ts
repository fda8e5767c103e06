import { join } from "node:path"
import { Chromium } from "@ferrune/platform/startup"
import { keepLaunches, makeApplication } from "./application.ts"
import type { Addition } from "./runtime.ts"

/** Starts the browser, unless it runs already: then that one hears what this start was asked for. */
export const start = async (addition?: Addition): Promise<void> => {
  const application = makeApplication()
  const onLaunch = keepLaunches(application)
  if (!(await application.lockInstance())) return application.exit(0)

  // It takes the longest, so everything else is loaded while it starts.
  const launched = Chromium.launch({
    profileFolder: join(application.path("userData"), "Chromium"),
    interfaceFiles: join(import.meta.dirname, "..", "..", "ui", "dist"),
    opensWindow: (process.env.VESK_WINDOW || "shown") === "shown",
  })
  const chromium = launched.then(async (chromium) => {
    await chromium.ready
    return chromium
  })
  chromium.catch(() => {})
  await launched.catch(() => {})
  const { run } = await import("./runtime.ts")
  run({ application, chromium, onLaunch }, addition)
}
