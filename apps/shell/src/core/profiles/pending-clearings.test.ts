import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import type { Cores } from "../cores.ts"
import { inFolder, openStorage } from "../storage/storage-fixture.ts"
import { makePendingClearings } from "./pending-clearings.ts"

it("asks for a clearing until it is settled, and for none when the file is damaged", () =>
  inFolder(
    Effect.fnUntraced(function* (userData) {
      const storage = yield* openStorage()
      const open = () => makePendingClearings({ storage, userData } as Cores)
      const what = { deleted: false, since: 0, history: true, cookies: true, cache: true }
      const clearing = { profile: ProfileId.make("default"), ...what }
      const pending = open()
      yield* pending.add(clearing)
      expect(yield* open().load).toEqual([clearing])
      yield* pending.settle(clearing)
      for (const damage of ["", "[{"]) {
        writeFileSync(join(userData, "pending-clearings.json"), damage)
        expect(yield* open().load).toEqual([])
      }
    }),
  ))
