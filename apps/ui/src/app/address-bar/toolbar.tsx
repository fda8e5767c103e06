import { order } from "../../bridge/index.ts"
import { PinnedExtensions } from "../../extensions/index.ts"
import { ModStrip } from "../../mods/index.ts"
import type { ModelProps } from "../rules.ts"

/** What mods and extensions put beside the address. */
export const Toolbar = ({ model: { browser } }: ModelProps) =>
  browser === null ? null : (
    <div class="toolbar">
      <ModStrip
        state={browser}
        surface="toolbar"
        expand={(id, command) =>
          order({ _tag: "OpenModCommand", profile: browser.activeProfileId, id, command, detach: false })
        }
      />
      <PinnedExtensions state={browser} />
    </div>
  )
