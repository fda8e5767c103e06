import { existsSync, readFileSync } from "node:fs"
import { arch } from "node:os"
import { basename, dirname, join } from "node:path"
import { Desktop } from "@ferrune/engine"
import { Context, Effect, Layer } from "effect"
import { installBuild } from "./install.ts"
import { feedUrlOf, installProblem, routeOf } from "./update-rules.ts"
import { makeUpdater, type UpdaterOptions, type Updates } from "./updater.ts"

const packageTypeIn = (resources: string): string | undefined => {
  try {
    return readFileSync(join(resources, "package-type"), "utf8").trim()
  } catch {
    // Only some packages say what they are.
    return undefined
  }
}

const hasUninstaller = (program: string) =>
  existsSync(join(dirname(program), `Uninstall ${basename(program, ".exe")}.exe`))

const makeNativeUpdater = Effect.gen(function* () {
  const { version, isPackaged, resourcesPath, path, willQuit, quit } = yield* Desktop
  const runFork = Effect.runForkWith(yield* Effect.context())
  const { env, execPath, platform } = process
  const program = env.APPIMAGE || execPath
  const route = routeOf({
    platform,
    appImage: env.APPIMAGE,
    packageType: packageTypeIn(resourcesPath),
    installed: platform === "win32" && hasUninstaller(execPath),
  })

  const sourceOf = (): UpdaterOptions["source"] => {
    if (!isPackaged) return { problem: "Updates only work in a released Vesk, not one run from its source." }
    if (route._tag === "Cannot") return { problem: route.message }
    const feed = feedUrlOf(env, arch())
    if (feed === undefined) return { problem: "Updates are turned off (VESK_UPDATES=0)." }
    // Only macOS's own updater could replace a signed application.
    if (route._tag === "Squirrel") return { problem: installProblem(execPath) ?? "Vesk cannot update itself." }
    return { kind: route._tag, feed }
  }

  return yield* makeUpdater({
    version,
    source: sourceOf(),
    folder: join(path("userData"), "Updates"),
    runFork,
    install: (build) => {
      willQuit(() => installBuild(route, build, program))
      quit()
    },
  })
})

export class Updater extends Context.Service<Updater, Updates>()("vesk/Updater") {
  static readonly layer = Layer.effect(Updater, makeNativeUpdater)
}
