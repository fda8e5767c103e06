/*
 * Lays out the small window's header: navigation, the page or a find field, mod buttons, link
 * copying and the button that moves the page into a tab. The parts keep no state of their own.
 * They draw from the props that the window passes down and report clicks through send, which leads
 * to the window's update.
 */
import {
  CaptionButtons,
  Favicon,
  firstCharacter,
  glyphIcon,
  hostLabel,
  IconButton,
  SiteName,
  shortcutKeyCaps,
  sparkBurst,
} from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { BrowserState, RazaziVav, Toast } from "@ferrune/protocol"
import { ModStrip } from "../mods/index.ts"
import { FindField } from "../overlay/find-bar/index.ts"
import { toastContent } from "../overlay/toast/toast-content.ts"
import type { Message } from "./update.ts"

type ToolbarProps = {
  readonly browser: BrowserState
  readonly record: RazaziVav
  /**
   * Can still hold a toast after record.toast is null again, so the text stays in place while the
   * class on the site element already changes.
   */
  readonly said: Toast | null
  readonly query: string
  /** The system draws the window's buttons. */
  readonly mac: boolean
  readonly send: Send<Message>
}

/**
 * With an empty title the initial comes from the host label, the bold title is left out and the
 * site name is no longer soft.
 */
const Page = ({ record }: Pick<ToolbarProps, "record">) => {
  const { title, url, favicon, loading } = record
  return (
    <span class="page">
      <Favicon address={favicon} initial={firstCharacter(title || hostLabel(url))} loading={loading} />
      {title === "" ? null : <b dir="auto">{title}</b>}
      <SiteName url={url} soft={title !== ""} />
    </span>
  )
}

/**
 * Keyed by the toast's id, so a new toast gets a fresh element instead of rewriting the text of
 * the last one.
 */
const notice = (toast: Toast) => {
  const { glyph, text } = toastContent(toast)
  return (
    <span key={toast.id}>
      {glyphIcon(glyph)}
      {text}
    </span>
  )
}

/** Where the window is; a toast takes that place for a moment. */
const Site = ({ record, said }: ToolbarProps) => (
  <div class={record.toast === null ? "little-arc-site" : "little-arc-site saying"}>
    <Page record={record} />
    <span class="said" role="status" aria-live="polite">
      {said === null ? null : notice(said)}
    </span>
  </div>
)

/**
 * Reload stays enabled while the page loads and only gains a class, whereas Back and Forward
 * follow the record's history flags.
 */
const Navigation = ({ record: { canGoBack, canGoForward, loading }, send }: ToolbarProps) => (
  <>
    <IconButton icon="back" label="Back" disabled={!canGoBack} onClick={() => send({ _tag: "ClickedBack" })} />
    <IconButton
      icon="forward"
      label="Forward"
      disabled={!canGoForward}
      onClick={() => send({ _tag: "ClickedForward" })}
    />
    <IconButton
      icon="reload"
      label="Reload"
      class={loading ? "loading" : ""}
      onClick={() => send({ _tag: "ClickedReload" })}
    />
  </>
)

/**
 * aria-keyshortcuts only announces the shortcut and does not bind it. The drawn key caps are
 * hidden from assistive technology, so they stay out of the button's name.
 */
const OpenButton = ({ mac, send }: ToolbarProps) => (
  <button
    type="button"
    class="button little-arc-open"
    title="Move this page into Ferrune's window as a tab"
    aria-keyshortcuts={mac ? "Meta+O" : "Control+O"}
    onClick={() => send({ _tag: "ClickedOpenInVesk" })}
  >
    Open in Ferrune
    <span aria-hidden="true">{shortcutKeyCaps("⌘O", mac)}</span>
  </button>
)

/**
 * While record.finding is set, the find field takes the place of the site, and with it of the
 * toast text. CaptionButtons are drawn only where the system does not draw the window's buttons
 * itself.
 */
export const Toolbar = (props: ToolbarProps) => {
  const { browser, record, query, mac, send } = props
  // Reads the record's own toast and not said, which outlives it; otherwise the check mark would
  // stay after the toast has gone.
  const copied = record.toast?.kind === "CopiedUrl"
  return (
    <header class={mac ? "little-arc-toolbar title-row" : "little-arc-toolbar title-row windows-caption"}>
      {mac ? <span class="traffic-lights" /> : null}
      <Navigation {...props} />
      {record.finding === undefined ? (
        <Site {...props} />
      ) : (
        <FindField class="cut" query={query} finding={record.finding} send={send} />
      )}
      <ModStrip
        state={browser}
        surface="razaziVav"
        expand={(id, command) => send({ _tag: "ClickedMod", id, command })}
      />
      <IconButton icon={copied ? "check" : "link"} label="Copy Link" onClick={() => send({ _tag: "ClickedCopyLink" })}>
        {copied ? sparkBurst() : null}
      </IconButton>
      <OpenButton {...props} />
      {mac ? null : <CaptionButtons press={(button) => send({ _tag: "ClickedWindowButton", button })} />}
    </header>
  )
}
