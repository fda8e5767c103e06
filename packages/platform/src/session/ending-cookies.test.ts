/*
 * Tests `EndingCookies` against a browser played in memory over two streams. Each `start` of a
 * `Machine` is a new browser run with an empty jar, while the folder with the copy stays. Before
 * each test a first run signs in "ada" and copies the cookies, and the tests then check who is
 * signed in after another start. They steer it by withholding the unlocking, losing a command or
 * refusing one.
 */
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { PassThrough } from "node:stream"
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { openCookieKey } from "../chromium/own-cookies.ts"
import { DevTools } from "../devtools.ts"
import { messageSize, readMessage, writeMessage } from "../devtools-messages.ts"
import { EndingCookies } from "./ending-cookies.ts"

interface Command {
  readonly id: number
  readonly method: string
  readonly sessionId?: string
  readonly params: { readonly cookies?: ReadonlyArray<object>; readonly name?: string; readonly url?: string }
}

const asListed = ({ url = "", ...cookie }: Command["params"]) => ({
  ...cookie,
  domain: new URL(url).hostname,
  path: "/",
  session: true,
})

/** Keeps the first partition's cookies over a restart, and tells of none before the system's key store is unlocked. */
class Machine {
  readonly folder = mkdtempSync(join(tmpdir(), "ferrune-cookies-"))
  /**
   * Lives outside `start` and so outlasts a run, unlike the jar.
   */
  #first: ReadonlyArray<object> = []

  start() {
    const [told, asked] = [new PassThrough(), new PassThrough()]
    const devtools = new DevTools(told, asked)
    const unlocked = Promise.withResolvers<void>()
    const jar: Array<{ readonly name?: string; readonly value?: string }> = []
    // Both sets work once for each entry: `delete` is true the first time, and the same command
    // succeeds when it is sent again.
    const refused = new Set<string>()
    const lost = new Set<string>()
    const answer = async ({ id, method, sessionId, params }: Command) => {
      await unlocked.promise
      // No answer at all, so the sender runs into its time limit, whereas a refused command gets
      // an error at once.
      if (lost.delete(method)) return
      if (method === "Storage.setCookies") this.#first = (params.cookies ?? []).map(asListed)
      if (method === "Network.setCookie") jar.push(asListed(params))
      // Commands without a session see the first partition, those of a tab see the jar.
      const result = { cookies: sessionId === undefined ? this.#first : jar }
      const error = { message: "It fails" }
      told.write(writeMessage({ id, sessionId, ...(refused.delete(method) ? { error } : { result }) }))
    }
    asked.on("data", (bytes: Buffer) => {
      // One chunk may hold several messages, so it is cut by the size of the one in front until
      // nothing is left.
      for (let rest = bytes; rest.length > 0; rest = rest.subarray(messageSize(rest)))
        void answer(readMessage(rest.subarray(0, messageSize(rest))) as Command)
    })
    const cookies = new EndingCookies(join(this.folder, "copy"), () => openCookieKey(devtools.browser))
    return {
      cookies,
      refused,
      lost,
      unlock: unlocked.resolve,
      openTab: (id: string) => devtools.session(id),
      closeTab: (sessionId: string) =>
        told.write(writeMessage({ method: "Target.detachedFromTarget", params: { sessionId } })),
      // Goes straight into the jar, as no command of ours sets it. The spread gets `value` past
      // the type check, since the parameters don't declare it.
      signIn: (value: string) => void jar.push(asListed({ name: "user", url: "https://site.test/", ...{ value } })),
      user: () => jar.find(({ name }) => name === "user")?.value,
    }
  }
}

let machine: Machine
beforeEach(async () => {
  // Comes before the machine, so that the time limits of its commands run on the fake clock.
  vi.useFakeTimers()
  machine = new Machine()
  const { cookies, openTab, signIn, unlock } = machine.start()
  unlock()
  // Has to come before the copy: it sets the marker cookie, and without that `copy` would put
  // cookies back instead of writing them.
  await cookies.restore(openTab("tab"))
  signIn("ada")
  await cookies.copy(openTab("tab"))
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(machine.folder, { recursive: true })
})

it("a login comes back however late the key store is unlocked, also where a tab was closed meanwhile", async () => {
  const { cookies, openTab, closeTab, unlock, user } = machine.start()
  // The expectation is attached before the tab closes, so the rejection is handled when it comes.
  const closing = expect(cookies.restore(openTab("closed"))).rejects.toThrow("closed")
  // Waits in turn behind the closed tab's restore, whose failure must not hold it up.
  const restored = cookies.restore(openTab("tab"))
  await vi.advanceTimersByTimeAsync(1_000_000)
  closeTab("closed")
  await closing
  unlock()
  await restored
  expect(user()).toBe("ada")
})

it.each(["Storage.getCookies", "Network.getAllCookies", "Network.setCookie"])(
  "a login comes back though Chromium's network process ends over %s",
  async (command) => {
    const { cookies, openTab, lost, unlock, user } = machine.start()
    unlock()
    lost.add(command)
    const restored = cookies.restore(openTab("tab"))
    // Empty once the command has arrived and been dropped. Only then is there a time limit to run
    // out.
    await vi.waitUntil(() => lost.size === 0, { timeout: 30_000 })
    await vi.advanceTimersByTimeAsync(1_000_000)
    await restored
    expect(user()).toBe("ada")
  },
)

it("who signs in where a login could not be put back is nobody else at the next start", async () => {
  vi.spyOn(console, "error").mockReturnValue()
  const { cookies, openTab, refused, signIn, unlock } = machine.start()
  unlock()
  // An error isn't a late answer, so nothing is tried again and the copy is deleted.
  refused.add("Network.getAllCookies")
  await cookies.restore(openTab("tab"))
  signIn("grace")
  const next = machine.start()
  next.unlock()
  await next.cookies.restore(next.openTab("tab"))
  // Neither "ada", whose copy is gone, nor "grace", who was never copied.
  expect(next.user()).toBeUndefined()
})
