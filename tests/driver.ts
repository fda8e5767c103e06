import { type ChildProcess, execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState, ShellCommand } from "@ferrune/protocol"
import { NODE_FLAGS } from "../scripts/build.mjs"
import type { Answer, Request } from "./driven-browser.ts"
import { PATIENCE } from "./patience.ts"

/** They are most of a state's text, and never what a test waits for. */
const withoutThemes = (key: string, value: unknown) => (key === "themes" ? undefined : value)

/** Bundled as people run it. */
export const buildDrivenBrowser = async (): Promise<string> => {
  const { buildShell } = await import("../apps/shell/build.ts")
  return buildShell(join(import.meta.dirname, "driven-browser.ts"))
}

let script: Promise<string> | undefined

/** A browser that runs headless in a process of its own. */
export class DrivenBrowser {
  static readonly running = new Set<DrivenBrowser>()
  readonly folder: string
  readonly #process: ChildProcess
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>()
  #lastId = 0

  private constructor(folder: string, process: ChildProcess) {
    this.folder = folder
    this.#process = process
    process.on("message", (answer: Answer) => this.#take(answer))
    DrivenBrowser.running.add(this)
    process.on("exit", () => {
      DrivenBrowser.running.delete(this)
      for (const { reject } of this.#waiting.values()) reject(new Error("The browser ended"))
    })
  }

  /** Starts for a user who has taken the first steps already. */
  static start(folder: string, ...args: ReadonlyArray<string>): Promise<DrivenBrowser> {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, "intro.json"), '{"played":true}')
    return DrivenBrowser.startAsItIs(folder, ...args)
  }

  static startAsItIs(folder: string, ...args: ReadonlyArray<string>): Promise<DrivenBrowser> {
    const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
    return DrivenBrowser.startIn(environment, folder, ...args)
  }

  /** With a display among the variables it has windows there. */
  static async startIn(
    environment: NodeJS.ProcessEnv,
    folder: string,
    ...args: ReadonlyArray<string>
  ): Promise<DrivenBrowser> {
    script ??= Promise.resolve(process.env.FERRUNE_DRIVEN_BROWSER ?? buildDrivenBrowser())
    const child = spawn(process.execPath, [...NODE_FLAGS, await script, ...args], {
      stdio: ["ignore", "inherit", "inherit", "ipc"],
      env: { ...environment, VESK_PROFILE_DIR: folder },
    })
    const browser = new DrivenBrowser(folder, child)
    const ready = Promise.withResolvers<unknown>()
    browser.#waiting.set(0, ready)
    await ready.promise
    return browser
  }

  get processId(): number {
    return this.#process.pid ?? 0
  }

  /** Sends a command the way that the main interface document does. */
  async send(command: ShellCommand): Promise<void> {
    await this.run(`vesk.send(${JSON.stringify(command)})`)
  }

  /** So that the next test, or the next try of this one, finds none. */
  async closeTabs(): Promise<void> {
    for (const { id } of (await this.state()).tabs) await this.send({ _tag: "RemoveTab", id })
    await this.until("no tabs", ({ tabs }) => tabs.length === 0)
  }

  /** Those of extensions too, which Chromium lets rest only after half a minute. */
  async endWorkers(): Promise<void> {
    const ask = (method: string, parameters: object) => this.ask({ _tag: "Input", method, parameters })
    const { targetInfos } = (await ask("Target.getTargets", { filter: [{ type: "service_worker" }] })) as {
      readonly targetInfos: ReadonlyArray<{ readonly targetId: string }>
    }
    for (const { targetId } of targetInfos) await ask("Target.closeTarget", { targetId })
  }

  run(code: string, document: "Main" | "Overlay" = "Main"): Promise<unknown> {
    return this.ask({ _tag: "RunInInterface", code, overlay: document === "Overlay" })
  }

  runInPage(tab: string, code: string): Promise<unknown> {
    return this.ask({ _tag: "RunInPage", tab, code })
  }

  /** Chromium can't pass a press on to a page that it hasn't drawn yet, or is just drawing for a picture of the window. */
  async untilDrawn(tab: string): Promise<void> {
    await this.runInPage(tab, "new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))")
  }

  async state(): Promise<BrowserState> {
    return (await this.ask({ _tag: "State" })) as BrowserState
  }

  /** The first state that passes the test. */
  until(what: string, test: (state: BrowserState) => boolean): Promise<BrowserState> {
    return this.#poll(what, () => this.state(), test)
  }

  /** Waits until the interface shows the text. */
  async untilShown(text: string, document: "Main" | "Overlay" = "Main"): Promise<void> {
    await this.#poll(
      text,
      () => this.run("document.body.innerText", document),
      (shown) => String(shown).includes(text),
    )
  }

  async #poll<Value>(what: string, read: () => Promise<Value>, test: (value: Value) => boolean): Promise<Value> {
    const end = Date.now() + PATIENCE.timeout
    for (;;) {
      const value = await read()
      if (test(value)) return value
      if (Date.now() > end) throw new Error(`Waited in vain: ${what}\n${JSON.stringify(value, withoutThemes)}`)
      await wait(PATIENCE.interval)
    }
  }

  ask(request: Request): Promise<unknown> {
    const id = ++this.#lastId
    const answer = Promise.withResolvers<unknown>()
    this.#waiting.set(id, answer)
    this.#process.send({ id, request })
    return answer.promise
  }

  /** Ends the browser as the system does, and gives its exit status. */
  async quit(signal: NodeJS.Signals = "SIGTERM"): Promise<number | null> {
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return this.#process.exitCode
    const ended = once(this.#process, "exit")
    this.#process.kill(signal)
    const [status] = (await ended) as [number | null]
    return status
  }

  #take(answer: Answer): void {
    const waiting = this.#waiting.get(answer.id)
    this.#waiting.delete(answer.id)
    if ("error" in answer) waiting?.reject(new Error(answer.error))
    else waiting?.resolve(answer.value)
  }
}

export const chromiumOf = ({ processId }: DrivenBrowser): number =>
  Number(execFileSync("pgrep", ["-P", String(processId), "-f", "remote-debugging-pipe"], { encoding: "utf8" }))

export const networkProcessOf = (browser: DrivenBrowser): number =>
  Number(execFileSync("pgrep", ["-P", String(chromiumOf(browser)), "-f", "mojom.NetworkService"], { encoding: "utf8" }))

export const freshFolder = (): { readonly path: string; readonly remove: () => void } => {
  const path = mkdtempSync(join(tmpdir(), "ferrune-journey-"))
  return { path, remove: () => rmSync(path, { recursive: true, force: true, maxRetries: 5 }) }
}

const ICON = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1"/></svg>'

/** Its title counts the letters, once it has the keyboard. */
const FORM = `<script>const count = () => { document.title = "Page form " + field.value.length }</script>
  <textarea id="field" autofocus onfocus="count()" oninput="count()"></textarea>`

/** Also does what Chromium notes of a site in files of its own. */
const SIGN_IN = `<script>
  document.cookie = "user=" + (localStorage.user = location.pathname) + "; max-age=1000"
  navigator.mediaDevices.enumerateDevices()
</script>`

/** Tells the page that made it what its first script finds. */
const TELLING = `<script>(opener ?? parent).postMessage({ ...document.documentElement.dataset }, "*")</script>`

/** A site whose pages carry their address as their title. */
export const startSite = async () => {
  const server = createServer((request, response) => {
    const { url = "/" } = request
    if (url === "/icon.svg") return response.setHeader("content-type", "image/svg+xml").end(ICON)
    if (url === "/leading-to-blocked") return response.writeHead(302, { location: "/blocked" }).end()
    if (url === "/silent") return
    response.setHeader("content-type", "text/html")
    // For private pages, in which no test can run a script.
    if (url.endsWith("-login")) response.setHeader("accept-ch", "Device-Memory").write(SIGN_IN)
    if (url === "/cookies") return response.end(request.headers.cookie)
    if (url === "/headers")
      return response.setHeader("access-control-allow-origin", "*").end(JSON.stringify(request.headers))
    if (url === "/form") return response.end(FORM)
    if (url === "/saved") return response.setHeader("content-disposition", "attachment").end(url)
    if (url === "/telling") return response.end(TELLING)
    const frame = url.startsWith("/framed")
      ? `<iframe src="http://localhost:${request.socket.localPort}/linked"></iframe>`
      : ""
    response.end(
      // Scripts of extensions come before a page's first.
      `<script></script><title>Page ${url.slice(1)}</title><link rel="icon" href="/icon.svg"><h1>${url}</h1><a href="/linked">A link</a>${frame}`,
    )
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const { port } = server.address() as AddressInfo
  return {
    url: (path: string) => `http://127.0.0.1:${port}/${path}`,
    close: () => server.close().closeAllConnections(),
  }
}
