/*
 * Draws what mods put inside the command bar: one command in place of the field and its results,
 * or the widgets shown beside a new tab's empty field. commandIn reads from the browser state
 * which command was asked for, and ModPane looks that up among the state's mods. Going back and
 * popping out are sent as messages, while closing goes through the callback that the caller passes
 * in.
 */
import { glyphIcon, IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { type BrowserState, modCommand } from "@ferrune/protocol"
import { modWidget, showsOn } from "../../mods/index.ts"
import type { PaletteMessage } from "./message.ts"

type ShownCommand = { readonly id: string; readonly command: string }

/**
 * Null both when the overlay isn't the palette and when the palette has no mod to show, so callers
 * have one case to test.
 */
export const commandIn = ({ overlay }: BrowserState): ShownCommand | null =>
  overlay?._tag === "Palette" ? (overlay.mod ?? null) : null

type PaneProps = {
  readonly shown: BrowserState
  readonly asked: ShownCommand
  readonly open: boolean
  readonly close: () => void
  readonly send: Send<PaletteMessage>
}

/** A mod's command in the place of the field and its results. */
export const ModPane = ({ shown, asked, open, close, send }: PaneProps) => {
  // The asked id may match no mod in the state. The header then falls back to fixed texts and no
  // widget is drawn, but the buttons for going back and closing stay usable.
  const mod = shown.mods.find(({ manifest }) => manifest.id === asked.id)
  const command = modCommand(mod, asked.command)
  const back = () => send({ _tag: "BackMod" })
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape belongs to whichever button has the keyboard */}
      <header
        class="mod-pane-header"
        onKeyDown={(event) => {
          // Escape in the header goes back one step. Without stopPropagation the same key would
          // also reach the handlers of the elements around it.
          if (event.key !== "Escape") return
          event.preventDefault()
          event.stopPropagation()
          back()
        }}
      >
        <IconButton icon="back" label="Back to commands" onClick={back} />
        <span class="soft">{mod?.manifest.name ?? "Vesk mods"}</span>
        {glyphIcon("chevron-right")}
        <b class="label">{command?.title ?? "Command unavailable"}</b>
        {command && <IconButton icon="expand" label="Pop out command" onClick={() => send({ _tag: "DetachMod" })} />}
        <IconButton icon="close" label="Close command" onClick={close} />
      </header>
      {open && mod && command
        ? modWidget(shown.activeProfileId, mod, "command", { height: `${command.height}px` }, command.id)
        : null}
    </>
  )
}

/** What mods show beside a new tab's empty field. */
export const NewTabMods = ({ shown }: Pick<PaneProps, "shown">) => {
  const mods = shown.mods.filter((mod) => showsOn(mod, "newTab"))
  // Leaves no empty wrapper in the page when no mod has a widget for a new tab.
  if (mods.length === 0) return null
  return (
    <div class="new-tab-mods">
      {mods.map((mod) => (
        <section key={mod.manifest.id}>
          <h3>{mod.manifest.name}</h3>
          {modWidget(shown.activeProfileId, mod, "newTab", { height: `${mod.manifest.ui?.newTab?.height ?? 0}px` })}
        </section>
      ))}
    </div>
  )
}
