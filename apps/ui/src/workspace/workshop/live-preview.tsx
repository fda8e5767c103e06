/*
 * Opens the development server of a project on this machine, in one page or in three previews at
 * once. Unfolding the block starts a search for running servers, whose ports are offered as links
 * and may fill the port field. The port is kept as typed and checked only when something is to be
 * opened, and only then remembered. Each profile and mode has its own remembered port.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Next } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine, jsonOf } from "../assistant-client.ts"
import { type Memory, remember } from "../memory.ts"
import { sendOpenLink } from "../open-link.ts"
import { Block, LinkRow, note, Picker } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { BuildLogReader } from "./build-log-reader.tsx"
import type { ContentFact } from "./model.ts"

type Mode = "preview" | "go"

type Args = {
  readonly place: Place
  readonly memory: Memory
  readonly open: boolean
  readonly tell: (fact: ContentFact) => void
}

type Model = {
  readonly mode: Mode
  /**
   * The text of the field, which may be empty or out of range while the user types.
   */
  readonly port: string
  readonly detected: ReadonlyArray<string>
  readonly status: string
  /**
   * True while the three previews are being opened; it disables their button until the reply is
   * there.
   */
  readonly opening: boolean
}

type Message =
  | { readonly _tag: "Unfolded" }
  | { readonly _tag: "GotPorts"; readonly ports: ReadonlyArray<string> }
  | { readonly _tag: "ChoseMode"; readonly mode: Mode }
  | { readonly _tag: "ChosePort"; readonly port: string }
  | { readonly _tag: "TypedPort"; readonly port: string }
  | { readonly _tag: "ClickedOpen" }
  | { readonly _tag: "ClickedTriple" }
  | { readonly _tag: "GotTriple"; readonly reply: AgencyReply }

/**
 * Serves as the picker's options, as the source of the default ports and as the command shown for
 * each mode. The ports are strings because the field and the memory hold strings.
 */
const MODES = [
  { value: "preview", title: "Aperçu web", port: "18771", order: "zint dev --target preview" },
  { value: "go", title: "Quarn Go", port: "18642", order: "zint dev --native" },
] as const

const discover = assistantLine("workshop/Discover")
const preview = assistantLine("workshop/Triple")

/**
 * Changing this form would leave the ports remembered so far unfound.
 */
const keyOf = ({ profile }: Place, mode: Mode) => `ferrune.zint.port.${profile}.${mode}`

/**
 * The remembered port comes first, then the mode's default. With nothing remembered, "go" gives
 * "18642".
 */
const portOf = ({ place, memory }: Args, mode: Mode): string =>
  memory[keyOf(place, mode)] ?? MODES.find(({ value }) => value === mode)?.port ?? ""

/**
 * The pattern alone isn't enough: "0999" and "70000" both have the right number of digits but fail
 * the range. Signs, blanks and decimals fail the pattern, so the text can go into an address as it
 * is.
 */
export const isPort = (text: string): boolean =>
  /^\d{4,5}$/.test(text) && Number(text) >= 1024 && Number(text) <= 65_535

/**
 * Numbers and strings are both accepted, so 18771 and "18771" come out alike. Entries that aren't
 * ports are dropped, and a value that isn't an array counts as no ports at all.
 */
export const portsOf = (reply: Pick<AgencyReply, "value">): ReadonlyArray<string> => {
  const ports = jsonOf(reply)
  return Array.isArray(ports) ? ports.map(String).filter(isPort) : []
}

/** A development server on this machine. */
export const localServer = (port: string): string => `http://127.0.0.1:${port}/`

const update = (model: Model, message: Message, args: Args): Next<Model, Message> => {
  const { place, memory } = args
  const { mode, port } = model
  switch (message._tag) {
    case "Unfolded":
      return [model, [discover(place, { op: "Discover" }, (reply) => ({ _tag: "GotPorts", ports: portsOf(reply) }))]]
    case "GotPorts": {
      const { ports: detected } = message
      const [only, ...others] = detected
      // A found port is taken over only when it's the sole one, the mode is "preview" and no port
      // is remembered for it. With ["18800"] the field becomes 18800; with two ports it stays and
      // the user picks. An empty list also has no `others`, hence the extra check of `only` below.
      const isMeant = others.length === 0 && mode === "preview" && memory[keyOf(place, mode)] === undefined
      return [{ ...model, detected, port: isMeant && only !== undefined ? only : port }]
    }
    case "ChoseMode":
      // Loads the new mode's port, so text typed for the former mode but never opened is lost.
      return [{ ...model, mode: message.mode, port: portOf(args, message.mode) }]
    case "ChosePort":
      // Found servers count as previews, so the mode changes too. Otherwise the port would be
      // remembered under the key of the other mode.
      return [{ ...model, mode: "preview", port: message.port }]
    case "TypedPort":
      return [{ ...model, port: message.port }]
    case "ClickedOpen":
      // Stops before `remember`, so an invalid port never replaces a good one in the memory.
      if (!isPort(port)) return [{ ...model, status: "Port attendu entre 1024 et 65535." }]
      return [
        { ...model, status: "" },
        [remember({ [keyOf(place, mode)]: port }), sendOpenLink(place, localServer(port))],
      ]
    case "ClickedTriple":
      if (!isPort(port)) return [{ ...model, status: "Port invalide." }]
      return [
        { ...model, status: "Ouverture des aperçus…", opening: true },
        [
          remember({ [keyOf(place, mode)]: port }),
          preview(place, { op: "Triple", text: port }, (reply) => ({ _tag: "GotTriple", reply })),
        ],
      ]
    case "GotTriple":
      // `||` rather than `??`, so that an empty value also gives way to the message. `opening`
      // ends on success and failure alike, or the button would stay disabled.
      return [{ ...model, status: message.reply.value || message.reply.message, opening: false }]
    default:
      return message satisfies never
  }
}

/** The pages that a project on this machine serves while it is written. */
export const LivePreview = component<Args, Model, Message>({
  name: "LivePreview",
  // Starts in preview mode with the remembered port if there is one; found ports come only after
  // unfolding.
  init: (args) => [{ mode: "preview", port: portOf(args, "preview"), detected: [], status: "", opening: false }],
  update,
  // The callback's own `open` hides the argument of that name. Only unfolding sends a message, so
  // folding the block doesn't start another search.
  view: ({ mode, port, detected, status, opening }, send, { open, tell }) => (
    <Block title="Zint · aperçu en direct" open={open} opened={(open) => open && send({ _tag: "Unfolded" })}>
      <Picker label="Mode Zint" options={MODES} value={mode} chose={(mode) => send({ _tag: "ChoseMode", mode })} />
      <p class="note">
        Dans le projet, lancez <code>{MODES.find(({ value }) => value === mode)?.order}</code> puis vérifiez le port.
      </p>
      {detected.map((port) => (
        <LinkRow key={port} title={`Quarn détecté · ${port}`} click={() => send({ _tag: "ChosePort", port })} />
      ))}
      <input
        type="number"
        class="input cut"
        aria-label="Port local de Zint"
        min={1024}
        max={65_535}
        value={port}
        onInput={(event) => send({ _tag: "TypedPort", port: event.currentTarget.value })}
      />
      <Button onClick={() => send({ _tag: "ClickedOpen" })}>Ouvrir le serveur local</Button>
      <Button disabled={opening} onClick={() => send({ _tag: "ClickedTriple" })}>
        Trois écrans en direct
      </Button>
      <div role="status">{note(status)}</div>
      {note("1280, 768 et 390 px · sessions temporaires isolées.")}
      <BuildLogReader tell={tell} />
    </Block>
  ),
})
