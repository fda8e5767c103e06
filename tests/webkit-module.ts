/*
 * Keeps pages and cookie jars in two maps and plays a browser engine over lines of JSON. `connect`
 * stores who receives the events and returns the function that takes commands, so it has to run
 * before anything is told. A command goes through `carryOut`, which changes the maps, starts a
 * load or answers under the command's serial. Loads fetch over HTTP and report their progress as
 * events, while scripts run in a small context of their own whose functions tell events back.
 */
import { runInNewContext } from "node:vm"
import type { Cookie } from "@ferrune/engine"
import type { WebKitModule } from "../apps/shell/src/engine/webkit/hybrid.ts"

interface Command {
  readonly op: string
  readonly id: number
  readonly serial: number
  readonly store: string | null
  readonly url: string
  readonly code: string
  readonly cookies: ReadonlyArray<Cookie>
}

interface StandInPage {
  readonly store: string | null
  title: string
  url: string
}

interface StandIn extends WebKitModule {
  /** Has the user, or an interface page, do something. */
  readonly tell: (event: object) => void
}

const NO_ANSWER = "The server did not answer"

/** How the pages of this module name themselves to servers. */
export const WEBKIT = "Stand-in WebKit"

/**
 * Stands in for the native module that draws WebKit's pages: it loads documents with the cookies of their store, and runs
 * scripts in a world that holds little more than their address. In there `crash()`, `press(key)` and `open(url)` do so.
 */
export const makeStandIn = (): StandIn => {
  const pages = new Map<number, StandInPage>()
  const jars = new Map<string | null, ReadonlyArray<Cookie>>()
  let tell: (event: object) => void

  // A new cookie replaces the old one of the same name in that store, and the others stay: with
  // `user=anna` kept, `user=ben` leaves one `user`.
  const keep = (store: string | null, cookies: ReadonlyArray<Cookie>) => {
    const others = (jars.get(store) ?? []).filter((old) => !cookies.some(({ name }) => name === old.name))
    jars.set(store, [...others, ...cookies])
  }

  const fetchPage = async (url: string, store: string | null) => {
    const cookie = (jars.get(store) ?? []).map(({ name, value }) => `${name}=${value}`).join("; ")
    const response = await fetch(url, { headers: { cookie, "user-agent": WEBKIT } })
    const set = response.headers.getSetCookie().map((line): Cookie => {
      const [name = "", value = ""] = (line.split(";")[0] ?? "").split("=")
      return { url, name, value, path: "/", secure: false, httpOnly: false, sameSite: "unspecified" }
    })
    keep(store, set)
    // A document without a title gives an empty string, which `load` tells apart from the
    // undefined of a failed fetch.
    return /<title>(.*?)<\/title>/.exec(await response.text())?.[1] ?? ""
  }

  const load = async (id: number, url: string) => {
    const page = pages.get(id)
    if (page === undefined) return
    tell({ _tag: "Start", id })
    const fetched = url.startsWith("http") ? fetchPage(url, page.store) : Promise.resolve("")
    const title = await fetched.catch(() => undefined)
    // The page may have been disposed of during the fetch, or its id given to a new one. Comparing
    // the object, not just the id, drops the late result in both cases.
    if (pages.get(id) !== page) return
    if (title === undefined) return tell({ _tag: "Failed", id, message: NO_ANSWER })
    Object.assign(page, { url, title })
    tell({ _tag: "Commit", id, url })
    tell({ _tag: "Title", id, title })
    tell({ _tag: "Finish", id })
  }

  const runScript = ({ id, code }: Command): unknown => {
    const page = pages.get(id)
    return runInNewContext(code, {
      document: { title: page?.title, querySelector: () => null },
      location: { href: page?.url },
      crash: () => tell({ _tag: "Crash", id }),
      press: (key: string) => tell({ _tag: "KeyDown", id, key }),
      open: (url: string) => tell({ _tag: "Open", id, url }),
    })
  }

  const answer = (serial: number, run: () => unknown) => {
    try {
      // JSON leaves out undefined, so null keeps `value` in the answer, for instance after `keep`,
      // which returns nothing.
      tell({ _tag: "Result", id: serial, value: run() ?? null })
    } catch (cause) {
      tell({ _tag: "Result", id: serial, value: null, error: String(cause) })
    }
  }

  const carryOut = (command: Command) => {
    const { op, id, serial, store, url, cookies } = command
    switch (op) {
      case "create":
        pages.set(id, { store, url: "", title: "" })
        return tell({ _tag: "Ready", id })
      case "dispose":
        return pages.delete(id)
      case "ui":
      case "navigate":
        return load(id, url)
      case "reload":
        return load(id, pages.get(id)?.url ?? "")
      case "script":
        return answer(serial, () => runScript(command))
      case "cookies":
        return answer(serial, () => jars.get(store) ?? [])
      case "setCookies":
        return answer(serial, () => keep(store, cookies))
      case "capture":
      case "clear":
        return answer(serial, () => null)
    }
  }

  // A page that outlives the browser was forgotten.
  process.on("exit", () => {
    // Shows up as the exit code of the process, which the last WebKit test expects to be 0.
    if (pages.size > 0) process.exitCode = 9
  })

  return {
    // Looks `tell` up at the time of the call, because `connect` assigns it after this object is
    // made.
    tell: (event) => tell(event),
    connect: (receive) => {
      tell = (event) => receive(JSON.stringify(event))
      // The command runs in a later turn of the event loop, so no event reaches the receiver while
      // it is still sending.
      return (line) => void setImmediate(() => carryOut(JSON.parse(line)))
    },
  }
}
