import * as fs from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { ProfileId, type SavedTab } from "@ferrune/protocol"
import { Effect } from "effect"
import { startRun } from "../apps/shell/src/profiles/persistence-fixture.ts"
import { profileDir } from "../apps/shell/src/profiles/profile-files.ts"

/** What it costs to bring the tabs of five profiles back at the start. */

const profiles = ["default", "a", "b", "c", "d"].map((id) => ProfileId.make(id))

const savedTab = (at: number): SavedTab => ({
  url: `https://site-${at}.example/page`,
  zone: at % 4 === 0 ? "Pinned" : "Today",
  title: `Page ${at}`,
  favicon: `https://site-${at}.example/favicon.ico`,
  history: {
    entries: Array.from({ length: 10 }, (_, step) => ({ url: `https://site-${at}.example/${step}`, title: "" })),
    index: 9,
  },
})

const restoring = async (tabs: number): Promise<number> => {
  const folder = fs.mkdtempSync(join(tmpdir(), "ferrune-bench-"))
  for (const profile of profiles) {
    const dir = profileDir(folder, profile)
    fs.mkdirSync(dir, { recursive: true })
    const saved = Array.from({ length: tabs / profiles.length }, (_, at) => savedTab(at))
    fs.writeFileSync(join(dir, "sidebar.json"), JSON.stringify(saved))
  }
  const start = performance.now()
  await Effect.runPromise(Effect.scoped(startRun(folder, profiles)))
  const took = performance.now() - start
  fs.rmSync(folder, { recursive: true })
  return took
}

for (const tabs of [10, 1000]) {
  const times: Array<number> = []
  for (let round = 0; round < 9; round++) times.push(await restoring(tabs))
  const median = times.toSorted((a, b) => a - b)[4]
  console.log(`${tabs} tabs restored in`, `${median?.toFixed(1)} ms`)
}
