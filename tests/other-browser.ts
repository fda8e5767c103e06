/*
 * Runs a plain Chromium with a profile of its own and fills it with bookmarks and history.
 * `startOtherBrowser` loads a small extension, waits for its service worker and attaches to it;
 * `plant` then hands a plan to the worker, which writes it through Chromium's own interfaces. Real
 * visits go through `visit`, which opens a page in a tab and closes it again.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { DevTools } from "../packages/platform/src/devtools.ts"
import { startPlainChromium } from "./plain-chromium.ts"

/** A bookmark has an address, a folder has contents. */
type Planted =
  | { readonly title: string; readonly url: string }
  | { readonly title: string; readonly children: ReadonlyArray<Planted> }

export interface Plan {
  readonly bar: ReadonlyArray<Planted>
  readonly other: ReadonlyArray<Planted>
  /** Pages that are only remembered. */
  readonly history: ReadonlyArray<string>
}

/**
 * A folder is created before its contents, which need its id as their parent. One is awaited after
 * the other, which keeps the order of the plan. `work` is put on `globalThis` so that an evaluated
 * expression can call it.
 */
const GARDENER = `
const plant = async (parentId, { title, url, children }) => {
  const { id } = await chrome.bookmarks.create({ parentId, title, url })
  for (const child of children ?? []) await plant(id, child)
}
globalThis.work = async ({ bar, other, history }) => {
  for (const one of bar) await plant("1", one)
  for (const one of other) await plant("2", one)
  for (const url of history) await chrome.history.addUrl({ url })
}`

const MANIFEST = {
  manifest_version: 3,
  name: "Gardener",
  version: "1",
  permissions: ["bookmarks", "history"],
  background: { service_worker: "gardener.js" },
}

const addExtension = async ({ browser }: DevTools, folder: string) => {
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, "manifest.json"), JSON.stringify(MANIFEST))
  writeFileSync(join(folder, "gardener.js"), GARDENER)
  const { id } = await browser.send<{ id: string }>("Extensions.loadUnpacked", { path: folder })
  // The extension has its id before its worker runs, so the targets are asked for until one has
  // that id in its address.
  for (;;) {
    const { targetInfos } = await browser.send("Target.getTargets")
    const worker = targetInfos.find(({ type, url }) => type === "service_worker" && url.includes(id))
    if (worker) return worker.targetId
    await wait(20)
  }
}

const visit = async (devtools: DevTools, url: string) => {
  const { targetId } = await devtools.browser.send("Target.createTarget", { url })
  // The page may have loaded before this attaches, which is why the expression looks at
  // `readyState` before it waits for the event.
  const page = await devtools.attach(targetId)
  await page.send("Runtime.evaluate", {
    expression: "new Promise((done) => document.readyState === 'complete' ? done() : addEventListener('load', done))",
    awaitPromise: true,
  })
  // The icon is fetched and kept after the page itself.
  await wait(3000)
  await devtools.browser.send("Target.closeTarget", { targetId })
}

/** The installed Chromium with a user of its own, whose bookmarks and visits it writes by itself. */
export const startOtherBrowser = async (profiles: string, work: string) => {
  const { devtools, quit } = startPlainChromium(profiles, "--enable-unsafe-extension-debugging")
  const worker = await devtools.attach(await addExtension(devtools, work))
  return {
    visit: (url: string) => visit(devtools, url),
    plant: async (plan: Plan) => {
      const { exceptionDetails } = await worker.send(
        "Runtime.evaluate",
        { expression: `work(${JSON.stringify(plan)})`, awaitPromise: true },
        { timeout: 0 },
      )
      // An error inside the worker comes back as part of a normal result, and would go unnoticed
      // if it weren't thrown here.
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    },
    quit,
  }
}
