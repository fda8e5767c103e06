/*
 * Checks that a page in the background can't put a dialog before the user, and when a page may
 * capture the pointer. Code runs in the page either with a user's gesture, through `run`, or
 * without one, through `runUnclicked`, and the difference decides some of the outcomes. The page
 * reports back through its title or a list of its own, which the tests poll after hiding or
 * showing its view.
 */
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { runInFrame, Sessions } from "@ferrune/platform"
import { beforeAll, beforeEach, expect, test } from "vitest"
import { folder, open, page, pages, run, stagePages, windows } from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()
let sessions: Sessions
// Registered after the stage's own `beforeAll`, as it reads the `windows`, `pages` and `folder`
// that are set there.
beforeAll(() => {
  sessions = new Sessions(windows, pages, join(folder, "arriving"))
})
beforeEach(() => {
  sessions.from("persist:test").handlers = { requestPermission: async () => true }
})

/** As a script that nobody's click has started. */
const runUnclicked = async (code: string) => runInFrame((await page.opened()).tree.main, code)

const GET = "navigator.credentials.get({ publicKey: { challenge: new Uint8Array(16) } })"
const FRAME = `const frame = document.body.appendChild(document.createElement("iframe")).contentWindow`

test.each([
  ["a print preview", "print()"],
  ["a print preview by a command", `document.execCommand("Print")`],
  ["a fresh frame's print preview", `${FRAME}; frame.onbeforeprint = tell; frame.print()`],
  // It is refused at once for an address without a name.
  ["the dialog for security keys", `${GET}.catch(tell)`],
])("%s waits until its page is in front", async (_, code) => {
  await open("/there")
  page.view.setVisible(false)
  await eventually(() => runUnclicked("document.hidden"), true)
  // The timeout lets this evaluation return first, as printing could hold it up.
  await runUnclicked(`onbeforeprint = tell = () => { document.title = "Shown" }; setTimeout(() => { ${code} }); 1`)
  await wait(500)
  // Half a second later the title is still the first one, so neither the print event nor the
  // refusal has come yet.
  expect(page.title).toBe("/start")
  for (const other of pages.all) other.view.setVisible(other === page)
  await eventually(() => page.title, "Shown")
})

test("a page that takes back its call for a security key while it is hidden hears of that once", async () => {
  page.view.setVisible(false)
  await eventually(() => run("document.hidden"), true)
  // Only the first brace is replaced, which puts the signal beside `publicKey`. It is aborted from
  // the start, with "enough" as the reason.
  const call = GET.replace("{", "{ signal: AbortSignal.abort('enough'),")
  await run(
    `heard = []; onunhandledrejection = ({ reason }) => { heard.push("unhandled") }; ${call}.catch((reason) => heard.push(reason)); 1`,
  )
  page.view.setVisible(true)
  await eventually(() => run("document.hidden"), false)
  // Leaves time for a second report, which would add another entry to `heard`.
  await wait(500)
  expect(await run("heard")).toEqual(["enough"])
})

test("a page gets the pointer after a click, or when it gave it back itself", async () => {
  page.focus()
  await eventually(() => runUnclicked("document.hasFocus()"), true)
  const capture = "document.body.requestPointerLock().then(() => 'captured', () => 'refused')"
  expect(await runUnclicked(capture)).toBe("refused")
  expect(await run(capture)).toBe("captured")
  await runUnclicked("document.exitPointerLock()")
  // Until the click no longer counts.
  await eventually(() => runUnclicked("navigator.userActivation.isActive"), false)
  // The lock was given back by `exitPointerLock`, so it is granted again although no gesture is
  // active.
  expect(await runUnclicked(capture)).toBe("captured")
})
