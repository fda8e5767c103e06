/*
 * Draws the rows for a site's permissions, sound and zoom. Each row reads its state from the site
 * and sends a message when clicked, without working out the new value, so a row changes only when
 * the browser's state does.
 */
import { type Glyph, glyphIcon, IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { SITE_PERMISSIONS, type Site, type SitePermission, ZOOM_MAX, ZOOM_MIN } from "@ferrune/protocol"
import { PERMISSION_GLYPHS } from "../permission-glyphs.ts"
import { PERMISSION_SETTING_LABELS } from "./labels.ts"
import type { SiteControlsMessage } from "./message.ts"

type RowsProps = { readonly site: Site; readonly send: Send<SiteControlsMessage> }

/**
 * Returns a fragment, so the same three parts fit inside a button, as for permissions and sound,
 * or inside the plain zoom row, which holds buttons of its own.
 */
const about = (glyph: Glyph, title: string, state: string) => (
  <>
    {glyphIcon(glyph)}
    <span class="label">{title}</span>
    <span class="soft">{state}</span>
  </>
)

/**
 * Asking is the unmarked state; only a decision, either way, gets a class of its own.
 */
const MARKS = { Ask: "row ink", Allow: "row ink on", Block: "row ink blocked" } as const

const permissionRow = ({ site, send }: RowsProps, permission: SitePermission) => {
  // A permission with no entry counts as "Ask". The row is disabled when the site has no origin,
  // since there is then nothing to hold a decision for.
  const setting = site.permissions[permission] ?? "Ask"
  return (
    <button
      key={permission}
      type="button"
      class={MARKS[setting]}
      disabled={site.origin === null}
      onClick={() => send({ _tag: "ClickedPermission", permission })}
    >
      {about(PERMISSION_GLYPHS[permission], permission, PERMISSION_SETTING_LABELS[setting])}
    </button>
  )
}

/**
 * Any zoom but 100 marks the row. The limits are inclusive: at the maximum the plus button is
 * disabled and the minus button still works.
 */
const zoomRow = ({ site: { zoom }, send }: RowsProps) => (
  <div class={zoom === 100 ? "row" : "row on"}>
    {about("zoom", "Zoom", `${zoom}%`)}
    <IconButton
      small
      icon="minus"
      label="Zoom Out"
      disabled={zoom <= ZOOM_MIN}
      onClick={() => send({ _tag: "ClickedZoomOut" })}
    />
    <IconButton
      small
      icon="plus"
      label="Zoom In"
      disabled={zoom >= ZOOM_MAX}
      onClick={() => send({ _tag: "ClickedZoomIn" })}
    />
  </div>
)

/** What is decided about the site: its permissions, its sound and its zoom. */
export const SettingsRows = (props: RowsProps) => {
  // The props are also kept whole, because the row helpers take them in that form. Sound is marked
  // while it is on, so muting removes the mark.
  const { site, send } = props
  return (
    <>
      <h3>Settings</h3>
      {SITE_PERMISSIONS.map((permission) => permissionRow(props, permission))}
      <button
        type="button"
        class={site.muted ? "row ink" : "row ink on"}
        onClick={() => send({ _tag: "ClickedSound" })}
      >
        {site.muted ? about("muted", "Sound", "Muted") : about("sound", "Sound", "On")}
      </button>
      {zoomRow(props)}
    </>
  )
}
