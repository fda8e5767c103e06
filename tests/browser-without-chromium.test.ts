import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Desktop } from "@ferrune/engine"
import { activeTabOf, type BrowserState, type ShellCommand } from "@ferrune/protocol"
import { Effect, Layer } from "effect"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { browserLayer } from "../apps/shell/src/browser.ts"
import { ArchiveStore } from "../apps/shell/src/core/storage/archive-store.ts"
import { Storage } from "../apps/shell/src/core/storage/storage.ts"
import { IncomingLinks } from "../apps/shell/src/engine/desktop/incoming-links.ts"
import { portablePlatform } from "../apps/shell/src/engine/portable/platform.ts"
import { webKitTransport } from "../apps/shell/src/engine/webkit/bridge.ts"
import { Browser } from "../apps/shell/src/features/control/browser-interface.ts"
import { Feedback } from "../apps/shell/src/features/feedback/feedback.ts"
import { Updater } from "../apps/shell/src/features/updates/native-updater.ts"
import { Telemetry } from "../apps/shell/src/features/usage/telemetry-service.ts"
import { startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { makeStandIn } from "./webkit-module.ts"

/** The numbers of what the browser makes first. */
const [WINDOW, INTERFACE] = [1, 2]

let site: Awaited<ReturnType<typeof startSite>>
let folder: string

beforeAll(async () => {
  // Both switches are set before a layer is built, so they hold for each browser that the test
  // starts.
  vi.stubEnv("VESK_TELEMETRY", "0")
  vi.stubEnv("VESK_UPDATES", "0")
  site = await startSite()
})
afterAll(() => site.close())
// The folder is made for each test and not for each run, so two runs within a test see the same
// stored data.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-transport-"))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** Runs the browser for as long as it is used. */
const use = (work: (state: () => BrowserState, tell: (event: object) => void) => Promise<void>) => {
  const module = makeStandIn()
  const { transport, receive } = webKitTransport(
    (line) => send(line),
    () => {},
  )
  const send = module.connect(receive)
  const services = Layer.mergeAll(ArchiveStore.layer, Feedback.disabled, Updater.layer, Telemetry.layer)
  const layer = browserLayer.pipe(
    Layer.provide(services),
    Layer.provide(Storage.layer),
    Layer.provide(IncomingLinks.layer({ take: () => {} })),
    Layer.provideMerge(portablePlatform({ transport, root: folder, persistent: true })),
  )
  return Effect.runPromise(
    Effect.gen(function* () {
      const [{ state }, { quit }] = yield* Effect.all([Browser, Desktop])
      // Quitting waits for the work's promise, so the state can be read up to the last check.
      yield* Effect.promise(() => work(state, module.tell))
      quit()
    }).pipe(Effect.provide(layer)),
  )
}

test("the browser runs on another engine alone, and finds its tabs again", async () => {
  await use(async (state, tell) => {
    const command = (payload: ShellCommand) =>
      tell({ _tag: "Message", id: INTERFACE, channel: "vesk:command", payload })
    const shows = (title: string | undefined) =>
      vi.waitFor(() => expect(activeTabOf(state())?.title).toBe(title), PATIENCE)

    command({ _tag: "OpenTab", input: site.url("one") })
    await shows("Page one")
    command({ _tag: "OpenTab", input: site.url("two") })
    await shows("Page two")
    // The shortcut goes to the window, while commands go to the interface on its channel. Closing
    // page two must make page one active again.
    tell({ _tag: "Shortcut", id: WINDOW, key: "CloseTab" })
    await shows("Page one")
  })
  await use(async (state) => {
    // Two tabs were opened and the second was closed, so exactly the first address must come back.
    expect(state().tabs.map(({ url }) => url)).toEqual([site.url("one")])
    expect(state().supportsExtensions).toBe(false)
  })
})
