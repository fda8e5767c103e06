/*
 * Draws the workspace's toolbar: the current space, the notification bell, the command button, the
 * environment of the shown page and a notice once an update is ready. It keeps no state: which
 * button counts as expanded follows from the panel in the model, and clicks go back as
 * `ChosePanel` or `ClosedPanel`.
 */
import { glyphIcon, IconButton, keyCaps } from "@ferrune/interface/kit"
import { named, type Send } from "@ferrune/interface/runtime"
import { siteDomains } from "../domains/site-domains.ts"
import { spaceSymbol } from "../look/look.ts"
import type { Message } from "./message.ts"
import type { Model, PanelArgs, PanelName } from "./model.ts"
import { COMMAND_BUTTON } from "./update.ts"

type Props = PanelArgs & { readonly model: Model; readonly send: Send<Message> }

/**
 * A higher count stays at 99 in the badge, while the bell's title gives the full number.
 */
const MOST_COUNTED = 99

const labelOf = ({ known, place: { scope } }: PanelArgs): string => {
  // With `||` an empty detail falls back to the title too, which `??` would not do.
  if (known !== undefined) return known.detail || known.title
  // Without a known row, the end of the key tells spaces apart: "site-a1b2c3" gives "Espace ·
  // a1b2c3".
  return scope === "" ? "Mes espaces" : `Espace · ${scope.slice(-6)}`
}

const environmentOf = ({ place, memory, known }: PanelArgs): string => {
  const { production, staging } = siteDomains(memory, place, known)
  const origin = URL.parse(place.url)?.origin
  // An address that cannot be parsed gives undefined, and one such as `about:blank` has the opaque
  // origin "null"; neither reaches the comparisons below.
  if (origin === undefined || origin === "null") return ""
  // Only origins are compared, so path and query do not matter, but another port or subdomain
  // does.
  if (origin === production) return "Production"
  return origin === staging ? "Préproduction" : ""
}

const Environment = (props: PanelArgs) => {
  const environment = environmentOf(props)
  return environment === "" ? null : (
    <p class={`environment wide ${environment === "Production" ? "live" : "test"}`}>{environment}</p>
  )
}

export const Toolbar = (props: Props) => {
  const { place, memory, mac, model, send } = props
  const open = model.panel?.name
  // A click on the open panel's own button closes it. The command button does without this, as it
  // is not drawn while its panel is open.
  const toggle = (name: PanelName) => () => send(open === name ? { _tag: "ClosedPanel" } : { _tag: "ChosePanel", name })
  const label = labelOf(props)
  return (
    <>
      <button type="button" class="row ink" title={label} aria-expanded={open === "Sites"} onClick={toggle("Sites")}>
        {glyphIcon(spaceSymbol(memory, place))}
        <span class="label">{label}</span>
        {glyphIcon("chevron-down")}
      </button>
      <IconButton
        class="notifications"
        icon="bell"
        label="Notifications"
        title={model.unread === 0 ? "Notifications" : `${model.unread} non lues`}
        aria-expanded={open === "Feed"}
        onClick={toggle("Feed")}
      >
        {model.unread === 0 ? null : <span class="badge">{Math.min(model.unread, MOST_COUNTED)}</span>}
      </IconButton>
      {open === "Commands" ? null : (
        <button
          type="button"
          class="row cut wide"
          aria-keyshortcuts="Control+k Meta+k"
          {...named(COMMAND_BUTTON)}
          onClick={() => send({ _tag: "ChosePanel", name: "Commands" })}
        >
          {glyphIcon("search")}
          <span class="label soft">Commandes</span>
          {keyCaps([mac ? "⌘" : "Ctrl", "K"])}
        </button>
      )}
      <Environment {...props} />
      {model.updateReady ? (
        <p class="note wide" role="status">
          Mise à jour prête · quittez puis relancez Ferrune
        </p>
      ) : null}
    </>
  )
}
