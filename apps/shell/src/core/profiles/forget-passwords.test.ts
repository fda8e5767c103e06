import * as fs from "node:fs"
import { join } from "node:path"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inFolder, openStorage } from "../storage/storage-fixture.ts"
import { forgetPasswords } from "./forget-passwords.ts"

it("takes passwords out of saved pages and their backups, and leaves all else as it is", () =>
  inFolder(
    Effect.fnUntraced(function* (folder) {
      const page = (user: string) => ({
        url: `http://${user}a.test/@ann?to=http://x:y@b.test`,
        title: `${user}a.test/@ann`,
        favicon: `view-source:https://${user}a.test:81/icon.svg`,
        history: { entries: [{ url: `https://${user}a.test`, title: "Re: ann:pw@a.test" }], index: 0 },
      })
      const names = ["sidebar.json", "sidebar.json.bak", "closed-tabs.json", "history.json", "archive.json"]
      for (const name of names) fs.writeFileSync(join(folder, name), JSON.stringify([page("ann:p%40w@")]))
      fs.writeFileSync(join(folder, "mods.json"), JSON.stringify(page("ann:pw@")))
      yield* forgetPasswords(yield* openStorage(), folder)
      const read = (name: string) => JSON.parse(fs.readFileSync(join(folder, name), "utf8"))
      expect(names.map(read)).toEqual(names.map(() => [page("")]))
      expect(read("mods.json")).toEqual(page("ann:pw@"))
    }),
  ))
