/*
 * Lets the user pin apps and install launchers for them, below the module store, which runs as a
 * component with a model and messages of its own. The model here is a single note that reports on
 * installs. Pins live in memory: a click writes the changed titles there, and the view reads them
 * back when it draws.
 */
import { IconButton } from "@ferrune/interface/kit"
import { component, type Next, named, revealElement, type Send } from "@ferrune/interface/runtime"
import type { AppIconId } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { type MakerLink, pinnableApps, pinnedTitles, pinsChange } from "../maker-links.ts"
import { type Memory, remember, toggled } from "../memory.ts"
import { note, Toggle } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { ModuleStore } from "./module-store.tsx"

type Args = { readonly place: Place; readonly memory: Memory }
/**
 * One note serves all apps, so with two installs under way the answer that comes last stays.
 */
type Model = { readonly note: string }
type Message =
  | { readonly _tag: "ClickedPin"; readonly title: string }
  | { readonly _tag: "ClickedInstall"; readonly icon: AppIconId }
  | { readonly _tag: "GotInstall"; readonly message: string }

/**
 * Must differ from the module store's name, as both notes can be on the page at once and are
 * revealed by name.
 */
const NOTE = "PinsPanel.note"

const install = assistantLine("workspace/InstallApp")

const update = (model: Model, message: Message, { place, memory }: Args): Next<Model, Message> => {
  switch (message._tag) {
    case "ClickedPin": {
      // Pins are told apart by title alone, so two apps with the same title would be pinned
      // together.
      const titles = toggled(pinnedTitles(memory, place.profile), message.title)
      return [model, [remember(pinsChange(place.profile, titles))]]
    }
    case "ClickedInstall": {
      const request = { op: "Install", text: message.icon } as const
      // The waiting text replaces the previous answer at once, so the click shows an effect before
      // `GotInstall` brings the reply's message.
      return [
        { note: "Installation…" },
        [install(place, request, ({ message }) => ({ _tag: "GotInstall", message })), revealElement(NOTE)],
      ]
    }
    case "GotInstall":
      return [{ note: message.message }, [revealElement(NOTE)]]
    default:
      return message satisfies never
  }
}

type PinProps = { readonly app: MakerLink; readonly pinned: boolean; readonly send: Send<Message> }

/**
 * Installing sends the app's `icon`, so it is offered only for apps without a glyph.
 */
const Pin = ({ app, pinned, send }: PinProps) => (
  <li>
    <Toggle title={app.title} on={pinned} click={() => send({ _tag: "ClickedPin", title: app.title })} />
    {app.glyph === undefined ? (
      <IconButton
        small
        icon="downloads"
        label={`Installer ${app.title} dans Applications`}
        onClick={() => send({ _tag: "ClickedInstall", icon: app.icon })}
      />
    ) : null}
  </li>
)

export const PinsPanel = component<Args, Model, Message>({
  name: "PinsPanel",
  init: () => [{ note: "Épinglez une application ou installez son lanceur Linux." }],
  update,
  view: (model, send, { place, memory }) => {
    const pinned = pinnedTitles(memory, place.profile)
    return (
      <>
        <ModuleStore place={place} memory={memory} />
        {pinnableApps.length === 0 ? null : (
          <>
            <div {...named(NOTE)} role="status">
              {note(model.note)}
            </div>
            <ul>
              {pinnableApps.map((app) => (
                <Pin key={app.title} app={app} pinned={pinned.includes(app.title)} send={send} />
              ))}
            </ul>
          </>
        )}
      </>
    )
  },
})
