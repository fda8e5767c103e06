import { glyphIcon } from "@ferrune/interface/kit"
import type { Theme } from "@ferrune/protocol"

/** None for a preset, which can't be deleted. */
export const deleteThemeButton = ({ name, origin }: Pick<Theme, "name" | "origin">, clicked: () => void) =>
  origin === "Preset" ? null : (
    <button type="button" class="delete" aria-label={`Delete ${name}`} title={`Delete ${name}`} onClick={clicked}>
      {glyphIcon("close")}
    </button>
  )
