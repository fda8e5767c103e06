/*
 * Renders the modal dialog that frames one offline page in a sandboxed iframe, below a header of
 * tabs and controls. It keeps no state of its own: the open page comes in as a prop, and clicks,
 * the modal mount's callback and the signals heard from the frame all leave as messages through
 * send. The page's load number is the key around the iframe, so a new number replaces the frame
 * and its listener together.
 */
import { Button, ownAddress } from "@ferrune/interface/kit"
import { mount, named, type Send, WithMounts } from "@ferrune/interface/runtime"
import { quarnPilots } from "@ferrune/protocol"
import { ShowModal } from "../show-modal.ts"
import type { Message, PageSignal } from "./message.ts"
import type { OpenPage } from "./model.ts"
import { FRAME } from "./update.ts"

/**
 * Message data can be of any type, so nothing but these two exact strings gets through to tell.
 */
const isSignal = (data: unknown): data is PageSignal => data === "quarn-ready" || data === "quarn-close"

/** Hears the one page in this frame: a sandboxed page has no origin of its own to tell it by. */
const HearPage = mount("offline-pages/HearPage", (element, _: {}, tell: (signal: PageSignal) => void) => {
  const hear = ({ source, origin, data }: MessageEvent) => {
    // A frame sandboxed without allow-same-origin posts with the origin "null", but so does any
    // other such frame, hence the check that the source is this iframe's own window.
    const isOurs = element instanceof HTMLIFrameElement && source === element.contentWindow && origin === "null"
    if (isOurs && isSignal(data)) tell(data)
  }
  addEventListener("message", hear)
  return { end: () => removeEventListener("message", hear) }
})

type Props = { readonly page: OpenPage; readonly send: Send<Message> }

const Header = ({ page, send }: Props) => (
  <header>
    <strong>Quarn Native</strong>
    <nav class="segmented">
      {quarnPilots.map(({ id, title }) => (
        <button key={id} type="button" aria-pressed={id === page.id} onClick={() => send({ _tag: "ClickedTab", id })}>
          {title}
        </button>
      ))}
    </nav>
    <span class="label soft">{page.id === "tools" ? "Outils hors ligne" : "Démo hors ligne · données fictives"}</span>
    <nav>
      <Button aria-pressed={page.narrow} onClick={() => send({ _tag: "ClickedWidth" })}>
        {page.narrow ? "Bureau" : "Mobile"}
      </Button>
      <Button onClick={() => send({ _tag: "ClickedReload" })}>Relancer</Button>
      <Button primary onClick={() => send({ _tag: "AskedToClose" })}>
        Fermer
      </Button>
    </nav>
  </header>
)

const FAILED = "Impossible de charger le module hors ligne. Réessayez avec Relancer."

const PageFrame = ({ page, send }: Props) => {
  const pilot = quarnPilots.find(({ id }) => id === page.id)
  if (pilot === undefined) return null
  // Changing the width alters just the section's class, so the page inside is not loaded again.
  // After a failure the iframe stays mounted under the notice, and can still report that it is
  // ready.
  return (
    <section class={page.narrow ? "narrow" : ""}>
      <WithMounts key={page.load} mounts={[HearPage({}, (signal) => send({ _tag: "HeardPage", signal }))]}>
        <iframe
          {...named(FRAME)}
          title={`Quarn · ${pilot.title}`}
          sandbox="allow-scripts"
          allow="focus-without-user-activation"
          referrerpolicy="no-referrer"
          src={ownAddress(pilot.url)}
        />
      </WithMounts>
      <p role="status" hidden={page.status === "Ready"}>
        {page.status === "Failed" ? FAILED : `Ouverture de ${pilot.title}…`}
      </p>
    </section>
  )
}

/** Frames one offline page at a time above the whole window. */
export const OfflineDialog = ({ page, send }: Props) => (
  <WithMounts mounts={[ShowModal({}, () => send({ _tag: "AskedToClose" }))]}>
    <dialog class="offline-pages whole-window float" aria-label="Quarn Native hors ligne">
      <Header page={page} send={send} />
      <PageFrame page={page} send={send} />
    </dialog>
  </WithMounts>
)
