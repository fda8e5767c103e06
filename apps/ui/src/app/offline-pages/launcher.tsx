/*
 * Draws the row of buttons that opens the offline pages, and holds the state of the dialog they
 * open. Messages from the buttons, the dialog, the pilot notices and the patience timer all go
 * through update, and the model that results decides whether the dialog is rendered.
 */
import { Button, glyphIcon } from "@ferrune/interface/kit"
import { component, type Send } from "@ferrune/interface/runtime"
import { type QuarnPilot, quarnPilots } from "@ferrune/protocol"
import { pilotNotices } from "../../bridge/index.ts"
import { zintGuideUrl } from "../../workspace/maker-links.ts"
import { OfflineDialog } from "./dialog.tsx"
import type { Message } from "./message.ts"
import type { Model } from "./model.ts"
import { waitingFor } from "./patience.ts"
import { update } from "./update.ts"

const labelOf = ({ id, title }: QuarnPilot) => (id === "tools" ? title : `${title} · démo`)

type Args = { readonly open: (url: string) => void }

const Row = ({ page, open, send }: Model & Args & { readonly send: Send<Message> }) => (
  <div class="quarn">
    {glyphIcon("sparkle")}
    <h2>Quarn Native</h2>
    <span class="soft">Hors ligne</span>
    {quarnPilots.map((pilot) => (
      <Button
        key={pilot.id}
        data-pilot={pilot.id}
        title={`Ouvrir ${pilot.title} hors ligne`}
        onClick={() => send({ _tag: "ChosePage", id: pilot.id })}
      >
        {labelOf(pilot)}
      </Button>
    ))}
    {zintGuideUrl === "" ? null : (
      <Button onClick={() => open(zintGuideUrl)}>
        Guide Zint <span aria-hidden="true">↗</span>
      </Button>
    )}
    {page === null ? null : <OfflineDialog page={page} send={send} />}
  </div>
)

/** The row of the new-tab page that opens the offline pages. Give it a key for each profile: the dialog ends with it. */
export const OfflinePages = component<Args, Model, Message>({
  name: "OfflinePages",
  init: () => [{ page: null }],
  update,
  // A notice becomes the same ChosePage as a click in the row, so it also takes the place of a
  // page that is already open. Once the page is Ready, Failed or null, waitingFor gives an empty
  // list and the timer is no longer asked for.
  subscriptions: ({ page }) => [pilotNotices((id) => ({ _tag: "ChosePage", id })), ...waitingFor(page)],
  view: ({ page }, send, { open }) => <Row page={page} open={open} send={send} />,
})
