import { join } from "node:path"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { PROFILES_FILE } from "../../core/profiles/saved-profiles.ts"
import { loadSaved } from "../../core/storage/saved-file.ts"
import { savedIntro } from "../../core/storage/saved-settings.ts"
import { makeIntro } from "./intro.ts"

export const introOf = (
  browser: Pick<Cores, "desktop" | "overlays" | "storage" | "userData" | "window">,
  findImports: () => void,
) => {
  const { storage, userData } = browser
  return makeIntro({
    isSeen: browser.desktop.hasDisplay && browser.window.mode !== "hidden",
    isKnown: Effect.gen(function* () {
      const { played } = yield* loadSaved(storage, userData, savedIntro)
      return played || (yield* storage.read(join(userData, PROFILES_FILE))) !== undefined
    }),
    remember: storage.save(join(userData, savedIntro.name), savedIntro.write({ played: true })),
    overlay: () => browser.overlays.shown,
    openOverlay: (next) => browser.overlays.open(next),
    startWith: (next) => browser.overlays.replace(next),
    showWindow: browser.window.show,
    focusOverlay: () => browser.window.overlayView.page.focus(),
    findImports,
  })
}
