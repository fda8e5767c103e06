import { callOf } from "../../script-call.ts"
import { isOwnMachine } from "../../shared/own-machine.ts"
import type { SentForm } from "../../shared/sent-form.ts"
import type { NativePage } from "../page.ts"
import { SENT_FORM_SCRIPT } from "../scripts/document-scripts.ts"
import { runInFrame } from "../scripts/frame-scripts.ts"

/** Chromium asks before an encrypted page sends anything without encryption, but only in tabs of its own: others stay as they are. */
const mayReceive = ({ protocol, hostname }: URL): boolean =>
  protocol === "https:" || (protocol === "http:" && isOwnMachine(hostname))

/**
 * Sends what was filled in above the page. The empty document beneath does that, as a stranger to every site: the site gets the
 * cookies that any other site's form would bring.
 */
export const sendCoverForm = async ({ frame, pages }: NativePage, form: SentForm): Promise<void> => {
  const address = new URL(form.url)
  if (!mayReceive(address))
    throw new Error(`The form can't be sent to ${address.host || address.protocol} without encryption.`)
  if (frame === undefined || !pages.extensionPages.isStandIn(frame.tree.main.url)) return
  await runInFrame(frame.tree.main, callOf(SENT_FORM_SCRIPT, "sendForm", form), true)
}
