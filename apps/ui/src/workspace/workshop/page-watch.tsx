/*
 * Checks the text of one tab at intervals by comparing digests, and tells whether it changed. A
 * tick of Checks or a click becomes DueCheck, which asks the assistant for a digest; the answer
 * comes back as GotDigest and is compared with the one kept in the model. The stop button leaves
 * the model alone and reports Stopped to the parent.
 */
import { Button, hostLabel } from "@ferrune/interface/kit"
import { component, type Emit, type Next, subscription } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import type { Place } from "../place.ts"

/** The tab and address as they were when the watch began. */
type Args = { readonly place: Place }
type Model = {
  /** What it last found out. */
  readonly found: string
  /** Whether the page couldn't be read the last time. */
  readonly missing: boolean
  /**
   * Undefined until a check first reads the page. It is kept while the page can't be read, so a
   * later answer is still compared with it.
   */
  readonly digest: string | undefined
  /**
   * Set at the first difference and not reset afterwards, so the mark outlasts later checks that
   * find nothing new.
   */
  readonly changed: boolean
  readonly checking: boolean
}
type Message =
  | { readonly _tag: "DueCheck" }
  | { readonly _tag: "GotDigest"; readonly reply: AgencyReply; readonly at: string }
  | { readonly _tag: "ClickedStop" }

/**
 * The note in workshop.tsx names these 45 seconds to the user, so both must change together.
 */
const PAUSE_MS = 45_000

const Checks = subscription("workspace/PageChecks", (_: {}, emit: Emit<null>) => {
  // The first check runs at once; the interval alone would wait a full pause.
  emit(null)
  const timer = setInterval(emit, PAUSE_MS, null)
  return () => clearInterval(timer)
})

const ask = assistantLine("workspace/Watch")

export const update = (model: Model, message: Message, { place }: Args): Next<Model, Message, "Stopped"> => {
  switch (message._tag) {
    case "DueCheck": {
      // The timer and the button both lead here, and neither starts a second question while one is
      // out.
      if (model.checking) return [model]
      const got = (reply: AgencyReply) =>
        ({ _tag: "GotDigest", reply, at: new Date().toLocaleTimeString("fr-FR") }) as const
      return [{ ...model, checking: true }, [ask(place, { op: "Watch", otherUrl: place.url }, got)]]
    }
    case "GotDigest": {
      const digest = message.reply.value
      const next = { ...model, checking: false, missing: !digest }
      if (!digest) return [next]
      if (model.digest === undefined) return [{ ...next, digest, found: `Veille locale · ${hostLabel(place.url)}` }]
      if (digest === model.digest) return [next]
      // The new digest becomes the basis: after a, b, b the second b is no change, and the text
      // keeps the time of the first.
      return [{ ...next, digest, changed: true, found: `Texte modifié · ${message.at}` }]
    }
    case "ClickedStop":
      return [model, [], "Stopped"]
    default:
      return message satisfies never
  }
}

export const watchText = ({ missing, found }: Model): string =>
  missing ? "Veille suspendue · page indisponible." : found

/** Looks now and then whether the text of one open tab has changed. */
export const PageWatch = component<Args, Model, Message, "Stopped">({
  name: "PageWatch",
  init: () => [{ found: "", missing: false, digest: undefined, changed: false, checking: false }],
  update,
  subscriptions: () => [Checks({}, () => ({ _tag: "DueCheck" }))],
  view: (model, send) => (
    <div class={model.changed ? "watch wide changed" : "watch wide"}>
      <p role="status">{watchText(model)}</p>
      <Button onClick={() => send({ _tag: "DueCheck" })}>Vérifier</Button>
      <Button onClick={() => send({ _tag: "ClickedStop" })}>Arrêter</Button>
    </div>
  ),
})
