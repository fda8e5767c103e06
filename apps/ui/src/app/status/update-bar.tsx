/*
 * Shows how far an update has come, as a line of text or, once it is ready, as a button that
 * restarts the browser. `shownUpdateStatus` picks the status, `UpdateBar` deals with the idle and
 * ready cases itself, and `toldOf` words the others.
 */
import { type Glyph, glyphIcon } from "@ferrune/interface/kit"
import { shownUpdateStatus, type UpdateState, type UpdateStatus } from "@ferrune/protocol"
import { act } from "../../bridge/index.ts"
import type { ModelProps } from "../rules.ts"

/**
 * `mark` becomes a class of the bar; without a glyph the bar shows text alone.
 */
type Told = { readonly glyph?: Glyph; readonly text: string; readonly mark: string }

/**
 * Ready and Idle are excluded by the type, so the four cases cover what is left and no default is
 * needed. The caller must rule out both first.
 */
const toldOf = (status: Exclude<UpdateStatus, { _tag: "Ready" | "Idle" }>, { version }: UpdateState): Told => {
  switch (status._tag) {
    case "Checking":
      return { glyph: "reload", text: "Checking for updates…", mark: "busy" }
    case "Downloading":
      return { glyph: "downloads", text: "Downloading the update…", mark: "busy" }
    case "UpToDate":
      return { glyph: "check", text: `Ferrune ${version} is up to date`, mark: "done" }
    case "Failed":
      return { text: status.message, mark: "failed" }
  }
}

export const UpdateBar = ({ model: { browser } }: ModelProps) => {
  const status = browser === null ? null : shownUpdateStatus(browser.update)
  if (browser === null || status === null || status._tag === "Idle") return null
  // Ready is the one status that can be acted on, hence a button and not a `status` region.
  if (status._tag === "Ready")
    return (
      <button
        type="button"
        class="status ready ink"
        title={`Restart Ferrune to update to ${status.version}`}
        onClick={() => act("RestartToUpdate")}
      >
        {glyphIcon("sparkle")}
        <span class="label">Restart to Update</span>
        <span class="version">{status.version}</span>
      </button>
    )
  const { glyph, text, mark } = toldOf(status, browser.update)
  return (
    <div class={`status ${mark}`} role="status" title={text}>
      {glyph === undefined ? null : glyphIcon(glyph)}
      <span class="label">{text}</span>
    </div>
  )
}
