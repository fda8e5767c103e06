import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Desktop, Engine, type MessageBox, type Page } from "@ferrune/engine"
import { Effect, Stream } from "effect"
import { TestClock } from "effect/testing"
import { expect, onTestFinished, test, vi } from "vitest"
import { ControlClient } from "../../../../../tests/control-client.ts"
import { Storage } from "../../core/storage/storage.ts"
import { Browser, type BrowserInterface } from "./browser-interface.ts"
import { serveControl } from "./serve-control.ts"

const [DENY, ALLOW_UNTIL_STOPPED] = [0, 2]

const makeBrowser = (folder: string) => {
  const heard = { change: () => {}, stop: () => {} }
  const questions: Array<string> = []
  /** What the user answers. */
  const user = { button: DENY }
  let mayDownload: Parameters<BrowserInterface["onDownload"]>[0]
  const shown = { isOn: true, agent: { clients: 0, driving: [] as ReadonlyArray<string> } }
  const devTools = { isAttached: () => true, attach: Effect.void, send: () => Effect.succeed({}), events: Stream.never }
  const page = {
    url: () => "https://shop.example/",
    events: Stream.never,
    isDestroyed: () => false,
    devTools: { ...devTools, detach: () => {} },
  }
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
    ...{ wakePage: () => page as unknown as Page, move: () => {}, extensionAt: () => {}, openerOf: () => {} },
    window: { bringBack: async () => {} },
    onDownload: (gate: typeof mayDownload) => {
      mayDownload = gate
    },
  } as unknown as BrowserInterface
  const storage = {
    read: (file: string) => Effect.sync(() => (existsSync(file) ? readFileSync(file, "utf8") : undefined)),
    write: (file: string, text: string) => Effect.sync(() => writeFileSync(file, text)),
    remove: (file: string) => Effect.sync(() => rmSync(file)),
    append: () => Effect.void,
  } as unknown as Storage["Service"]
  const ask = (_: unknown, { message }: MessageBox) =>
    Effect.sync(() => {
      questions.push(message)
      return user.button
    })
  const serving = serveControl.pipe(
    Effect.provideService(Browser, browser),
    Effect.provideService(Storage, storage),
    Effect.provideService(Desktop, { path: () => folder, ask } as unknown as Desktop["Service"]),
    Effect.provideService(Engine, {} as Engine["Service"]),
  )
  const download = (url: string) => Effect.suspend(() => mayDownload(page as unknown as Page, url))
  return { heard, shown, serving, questions, user, download }
}

test("agents keep the tabs that they use and what they were allowed, until they are stopped or switched off", async () => {
  const folder = mkdtempSync(join(tmpdir(), "agents-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { heard, shown, serving, questions, user, download } = makeBrowser(folder)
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

    user.button = ALLOW_UNTIL_STOPPED
    const statement = download("https://my-bank.example/statement")
    expect([yield* statement, yield* statement]).toEqual([true, true])
    expect(questions.splice(0)).toEqual(["Let an agent use my-bank.example?", "Let an agent download a file?"])
    heard.stop()
    yield* shows(0)
    user.button = DENY
    expect([yield* statement, questions]).toEqual([false, ["Let an agent use my-bank.example?"]])

    yield* use(yield* connected, "1")
    yield* shows(1, "1")
    shown.isOn = false
    heard.change()
    yield* shows(0)
    expect(existsSync(join(folder, "control.json"))).toBe(false)
  })
  await Effect.runPromise(Effect.raceFirst(serving, day).pipe(Effect.scoped, Effect.provide(TestClock.layer())))
})
