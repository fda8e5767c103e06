import { mkdirSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"

/** The next start on this folder shows the address as its one tab, and doesn't introduce the browser. */
export const keepOnlyTab = (folder: string, url: string): void => {
  mkdirSync(folder, { recursive: true })
  rmSync(join(folder, "sidebar.json.bak"), { force: true })
  writeFileSync(join(folder, "intro.json"), '{"played":true}')
  const tab = { url, zone: "Today", title: "First", lastShown: Date.now(), active: true }
  writeFileSync(join(folder, "sidebar.json"), JSON.stringify([tab]))
}
