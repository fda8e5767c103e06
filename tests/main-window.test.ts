import { afterAll, beforeAll, expect, test } from "vitest"
import { type PreviewPage, withPreviewPage } from "../apps/ui/preview/browser.ts"
import { type Preview, servePreview } from "../apps/ui/preview/serve.ts"

let preview: Preview
beforeAll(async () => {
  preview = await servePreview()
}, 30_000)
afterAll(() => preview.close())

/** Uses the window in a real browser, with the preview in the main process's place. */
const journey = (name: string, query: string, use: (page: PreviewPage) => Promise<void>) =>
  test(name, { timeout: 30_000 }, () =>
    withPreviewPage(`${preview.address}?${query}`, { width: 1000, height: 800 }, async (page) => {
      await use(page)
      expect(page.problems).toEqual([])
    }),
  )

const shown = (page: PreviewPage, selector: string): Promise<ReadonlyArray<string>> =>
  page.evaluate(`Array.from(frames.main.document.querySelectorAll(${JSON.stringify(selector)}), (e) => e.textContent)`)

journey("a tab is dragged into a folder, and a folder past a tab", "state=day", async (page) => {
  await page.click(".folder:nth-child(2) .select")
  await page.settle()
  await page.sent()
  await page.drag("[data-tab=radio]", ".folder:nth-child(2) .empty")
  await page.drag(".folder:nth-child(1) > .row", "[data-tab=four]")
  expect(await page.sent()).toEqual([
    { _tag: "BeganTabDrag", id: "radio" },
    { _tag: "MovePinnedTab", id: "radio", folder: "clients", index: 0 },
    { _tag: "EndedTabDrag" },
    { _tag: "MoveFolder", id: "ecrins", parent: null, index: 2 },
    { _tag: "EndedTabDrag" },
  ])
})

journey("a pinned tab is renamed in its row", "state=day", async (page) => {
  await page.click("[data-select-tab=atlas]", "left", 2)
  await page.settle()
  await page.type("Huts")
  await page.key("Enter")
  await page.settle()
  expect((await page.sent()).at(-1)).toEqual({ _tag: "RenameTab", id: "atlas", name: "Huts" })
  expect(await shown(page, "[data-tab=atlas] .label")).toEqual(["Huts"])
})

journey("tabs are closed one after the other while the rows still move", "state=day", async (page) => {
  await page.click("[data-tab=garde] .close")
  await page.click("[data-tab=radio] .close")
  await page.click("[data-tab=musee]", "middle")
  expect((await page.sent()).map((command) => "id" in command && command.id)).toEqual(["garde", "radio", "musee"])
})

journey("a swipe shows the next profile, a short one the same again", "state=day", async (page) => {
  for (const dx of [60, 60, 60]) await page.wheel(".profile-viewport", dx, 0)
  await page.settle(700)
  await page.wheel(".profile-viewport", -60, 0)
  await page.settle(700)
  expect(await page.sent()).toEqual([{ _tag: "SelectProfile", id: "home" }])
  expect(await shown(page, ".profile-pane:not([inert]) .profile-name")).toEqual(["Maison"])
})

journey("the keyboard alone reaches a tab, its buttons and its menu", "state=day", async (page) => {
  await page.evaluate(`frames.main.focus(); frames.main.document.querySelector("[data-select-tab=radio]").focus()`)
  for (const key of ["Enter", "Tab", "Enter", "Tab", "Enter"]) await page.key(key)
  expect(await page.sent()).toEqual([
    { _tag: "SelectTab", id: "radio" },
    { _tag: "ToggleTabMuted", id: "radio" },
    { _tag: "CloseTab", id: "radio" },
  ])
})

journey("with a thousand tabs, a new title touches one row", "state=many", async (page) => {
  const touched = await page.evaluate(`(async () => {
    const { document, MutationObserver } = frames.main
    const rows = new Set()
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) rows.add((target.closest ? target : target.parentElement).closest("li")?.dataset.tab)
    })
    observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
    const tabs = preview.state.tabs.with(500, { ...preview.state.tabs[500], title: "New title" })
    preview.change({ tabs })
    await new Promise((resolve) => setTimeout(resolve, 100))
    return [...rows]
  })()`)
  expect(touched).toEqual(["tab-500"])
})
