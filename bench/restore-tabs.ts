/*
 * Writes two folders of saved profiles, with 10 and 1,000 tabs in all, and times starts of the
 * browser on each. A start lasts until the first tab's title is shown and the active tab has
 * stopped loading; quitting isn't timed. The folders are reused in every round and removed after
 * their medians are printed.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { activeTabOf, DEFAULT_THEME_ID, ProfileId, type SavedTab } from "@ferrune/protocol"
import { profileDir } from "../apps/shell/src/core/profiles/profile-files.ts"
import { encodeSavedProfiles } from "../apps/shell/src/core/profiles/saved-profiles.ts"
import { DrivenBrowser, freshFolder, startSite } from "../tests/driver.ts"

/** From the start of the process until the sidebar lists the saved tabs of five profiles and the shown page is there. */

const ROUNDS = 5
const site = await startSite()
const profiles = ["default", "a", "b", "c", "d"].map((name) => ({
  id: ProfileId.make(name),
  name,
  themeId: DEFAULT_THEME_ID,
  icon: { _tag: "Glyph", name: "home" } as const,
}))

/**
 * The history's last entry, at index 9, is the tab's own address: tab 3 has `3/0` to `3/8`, then
 * `3`. Only tab 0 is active, which is the page that `starting` waits for.
 */
const savedTab = (at: number): SavedTab => ({
  url: site.url(String(at)),
  zone: at % 4 === 0 ? "Pinned" : "Today",
  title: `Saved ${at}`,
  ...(at === 0 && { active: true }),
  history: {
    entries: Array.from({ length: 10 }, (_, step) => ({
      url: site.url(step === 9 ? `${at}` : `${at}/${step}`),
      title: "",
    })),
    index: 9,
  },
})

/**
 * The tabs are split evenly, so their number has to be divisible by five: 1,000 gives each profile
 * 200.
 */
const folderWith = (tabs: number) => {
  const folder = freshFolder()
  writeFileSync(join(folder.path, "profiles.json"), encodeSavedProfiles({ profiles, active: profiles[0]!.id }))
  for (const { id } of profiles) {
    const dir = profileDir(folder.path, id)
    mkdirSync(dir, { recursive: true })
    const saved = Array.from({ length: tabs / profiles.length }, (_, at) => savedTab(at))
    writeFileSync(join(dir, "sidebar.json"), JSON.stringify(saved))
  }
  return folder
}

const starting = async (folder: string): Promise<number> => {
  const start = performance.now()
  const browser = await DrivenBrowser.start(folder)
  await browser.untilShown("Page 0")
  await browser.until("the shown page", (state) => activeTabOf(state)?.loading === false)
  const took = performance.now() - start
  await browser.quit()
  return took
}

const cases = [10, 1000].map((tabs) => ({ tabs, folder: folderWith(tabs), times: [] as Array<number> }))
// The first start of a folder also installs the interface.
for (const { folder } of cases) await starting(folder.path)
// Both folders take their turn in each round, so a slow spell of the machine doesn't fall on one
// alone.
for (let round = 0; round < ROUNDS; round++) {
  for (const { folder, times } of cases) times.push(await starting(folder.path))
}
for (const { tabs, folder, times } of cases) {
  console.log(`Starting with ${tabs} tabs takes ${times.toSorted((a, b) => a - b)[ROUNDS >> 1]!.toFixed(0)} ms`)
  folder.remove()
}
site.close()
