import { join } from "node:path"
import { startChromium } from "@ferrune/platform"
import { keepLaunches, makeApplication } from "./application.ts"

const application = makeApplication()
const onLaunch = keepLaunches(application)
if (!(await application.lockInstance())) application.exit(0)

// It takes the longest to start, so everything else is loaded meanwhile.
const chromium = startChromium({
  profileFolder: join(application.path("userData"), "Chromium"),
  interfaceFiles: join(import.meta.dirname, "..", "..", "ui", "dist"),
})
chromium.catch(() => {})

const { run } = await import("./runtime.ts")
run({ application, chromium, onLaunch })
