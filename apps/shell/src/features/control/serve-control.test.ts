import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Desktop, Engine, type Page } from "@ferrune/engine"
import { Effect, Stream } from "effect"
import { TestClock } from "effect/testing"
import { expect, onTestFinished, test, vi } from "vitest"
import { ControlClient } from "../../../../../tests/control-client.ts"
import { Storage } from "../../core/storage/storage.ts"
import { Browser, type BrowserInterface } from "./browser-interface.ts"
import { serveControl } from "./serve-control.ts"

const makeBrowser = (folder: string) => {
  const heard = { change: () => {}, stop: () => {} }
  const shown = { isOn: true, agent: { clients: 0, driving: [] as ReadonlyArray<string> } }
  const devTools = { isAttached: () => true, attach: Effect.void, send: () => Effect.succeed({}), events: Stream.never }
  const page = { events: Stream.never, isDestroyed: () => false, devTools: { ...devTools, detach: () => {} } }
  const hear = (name: keyof typeof heard) => (listener: () => void) => {
    heard[name] = listener
    return () => {}
  }
  const browser = {
    ...{
      agentControlOn: () => shown.isOn,
      onChange: hear("change"),
      onStopAgents: hear("stop"),
      onPopup: () => () => {},
    },
    setAgent: (agent: typeof shown.agent) => Object.assign(shown, { agent }),
    ...{ onDownload: () => {}, wakePage: () => page as unknown as Page, move: () => {}, window: {} },
  } as unknown as BrowserInterface
  const storage = {
    read: (file: string) => Effect.sync(() => (existsSync(file) ? readFileSync(file, "utf8") : undefined)),
    write: (file: string, text: string) => Effect.sync(() => writeFileSync(file, text)),
    remove: (file: string) => Effect.sync(() => rmSync(file)),
    append: () => Effect.void,
  } as unknown as Storage["Service"]
  const serving = serveControl.pipe(
    Effect.provideService(Browser, browser),
    Effect.provideService(Storage, storage),
    Effect.provideService(Desktop, { path: () => folder } as unknown as Desktop["Service"]),
    Effect.provideService(Engine, {} as Engine["Service"]),
  )
  return { heard, shown, serving }
}

test("agents keep the tabs that they use, and nothing once the user stops them or switches them off", async () => {
  const folder = mkdtempSync(join(tmpdir(), "agents-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { heard, shown, serving } = makeBrowser(folder)
  const until = <Value>(check: () => Value | Promise<Value>) =>
    Effect.promise(() => vi.waitFor(check, { timeout: 20_000 }))
  const connected = until(() => ControlClient.connect(folder))
  const use = (agent: ControlClient, tab: string) => Effect.promise(() => agent.ask("tab_move", { tab, zone: "Today" }))
  const shows = (clients: number, ...driving: ReadonlyArray<string>) =>
    until(() => expect(shown.agent).toEqual({ clients, driving }))

  const day = Effect.gen(function* () {
    const agent = yield* connected
    yield* use(agent, "1")
    yield* use(agent, "2")
    yield* TestClock.adjust("9 minutes")
    yield* use(agent, "2")
    yield* shows(1, "1", "2")
    yield* TestClock.adjust("2 minutes")
    yield* shows(1, "2")
    agent.close()
    yield* shows(0, "2")
    yield* use(yield* connected, "1")
    yield* shows(1, "2", "1")
    heard.stop()
    yield* shows(0)
    yield* use(yield* connected, "1")
    yield* shows(1, "1")
    shown.isOn = false
    heard.change()
    yield* shows(0)
    expect(existsSync(join(folder, "control.json"))).toBe(false)
  })
  await Effect.runPromise(Effect.raceFirst(serving, day).pipe(Effect.scoped, Effect.provide(TestClock.layer())))
})
