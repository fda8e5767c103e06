/*
 * Holds the update logic of the mods component: a message and the shown browser state go in, a new
 * model and optional commands come out. Installing a listing and saving a draft both check the
 * manifest before the shared save step. Installed mods are read from the browser state and changed
 * only by command, addressed to the active profile.
 */
import type { Next } from "@ferrune/interface/runtime"
import { type BrowserState, type ModManifest, modProblem, parseMod, type ShellCommand } from "@ferrune/protocol"
import { Result } from "effect"
import { sendCommand } from "../../../bridge/index.ts"
import { galleryManifestFor } from "../../../mods/index.ts"
import { sentenceOf } from "./manifest-text.ts"
import type { Message, Model } from "./message.ts"

export type Args = { readonly shown: BrowserState }
type Step = Next<Model, Message>

const LONGEST_NOTE = 180

/**
 * Used for more than the start: save and page changes spread it to drop whatever was open.
 */
export const initial: Model = { page: "Store", query: "", listing: null, site: "", draft: null, removing: null }

/**
 * Testing problem for null is enough to narrow the manifest to a present one, which saveDraft
 * relies on.
 */
type Judged =
  | { readonly manifest: ModManifest; readonly problem: null }
  | { readonly manifest: ModManifest | null; readonly problem: string }

/** What a text is worth as a manifest. */
export const judgeManifest = (text: string): Judged => {
  // Two hurdles: text that cannot be parsed yields no manifest and a shortened note, while parsed
  // text keeps its manifest even when modProblem finds something.
  const parsed = parseMod(text)
  if (Result.isFailure(parsed)) {
    return { manifest: null, problem: sentenceOf(parsed.failure.message).slice(0, LONGEST_NOTE) }
  }
  return { manifest: parsed.success, problem: modProblem(parsed.success) }
}

export const isInstalled = ({ mods }: BrowserState, id: string): boolean =>
  mods.some(({ manifest }) => manifest.id === id)

/**
 * The Library is opened at once, while the command is still to run, so the new mod appears there
 * only when the browser state includes it.
 */
const save = (manifest: ModManifest, { shown }: Args): Step => [
  { ...initial, page: "Library" },
  [sendCommand({ _tag: "SaveMod", profile: shown.activeProfileId, manifest })],
]

const installListing = (model: Model, args: Args): Step => {
  const manifest = model.listing === null ? undefined : galleryManifestFor(model.listing, model.site)
  // The site can be edited after the listing is opened, so the manifest is built and checked at
  // the click. A failed check returns the same model and sends nothing.
  const fits = manifest !== undefined && modProblem(manifest) === null && !isInstalled(args.shown, manifest.id)
  return fits ? save(manifest, args) : [model]
}

const saveDraft = (model: Model, args: Args): Step => {
  const judged = judgeManifest(model.draft ?? "")
  return judged.problem === null ? save(judged.manifest, args) : [model]
}

/** Each press takes back one thing. */
export const stepBack = (model: Model): Model | null => {
  // A waiting removal goes first. With removal, draft and query all set, three presses clear them
  // in that order and the next result is null.
  if (model.removing !== null) return { ...model, removing: null }
  if (model.draft !== null) return { ...model, draft: null }
  if (model.listing !== null) return { ...model, listing: null }
  return model.query === "" ? null : { ...model, query: "" }
}

export const update = (model: Model, message: Message, args: Args): Step => {
  const profile = args.shown.activeProfileId
  // For commands that leave the model alone; removal is written out below because it also clears
  // the pending id.
  const tell = (command: ShellCommand): Step => [model, [sendCommand(command)]]
  switch (message._tag) {
    case "ChangedPage":
      // Starts from the initial model, so query, listing and draft do not carry over to another
      // page.
      return [{ ...initial, page: message.page }]
    case "SearchedMods":
      return [{ ...model, query: message.value }]
    case "ViewedListing":
      return [{ ...model, listing: message.id, site: message.site, removing: null }]
    case "ChangedSite":
      return [{ ...model, site: message.value }]
    case "ClickedInstall":
      return installListing(model, args)
    case "EditedManifest":
      // A null value closes the editor. The pending removal is dropped either way, so it cannot
      // wait unseen behind the editor.
      return [{ ...model, draft: message.value, removing: null }]
    case "ClickedSave":
      return saveDraft(model, args)
    case "ClickedProvider":
      return tell({ _tag: "UseModProvider", profile, id: message.id, action: message.action })
    case "ToggledSurface": {
      const { id, surface, visible } = message
      return tell({ _tag: "SetModSurface", profile, id, surface, visible })
    }
    case "ToggledMod":
      return tell({ _tag: "SetModEnabled", profile, id: message.id, enabled: message.enabled })
    case "ClickedRemove":
      return [{ ...model, removing: message.id }]
    case "ClickedKeep":
      return [{ ...model, removing: null }]
    case "RemovedMod":
      return [{ ...model, removing: null }, [sendCommand({ _tag: "RemoveMod", profile, id: message.id })]]
    case "PressedEscape":
      // Nothing left to take back keeps the model, since null is not a valid next state.
      return [stepBack(model) ?? model]
    default:
      return message satisfies never
  }
}
