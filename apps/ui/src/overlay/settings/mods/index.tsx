/*
 * Shows the mods of a profile as a component with its own model. The view sends messages, update
 * turns them into the next model, and the model decides which screen is drawn. Escape is listened
 * for only while there is something to take back. A private profile skips all of this and gets the
 * extension settings alone.
 */
import { Button, glyphIcon, SegmentedChoice } from "@ferrune/interface/kit"
import { component, onDocument } from "@ferrune/interface/runtime"
import { privateOnScreen } from "@ferrune/protocol"
import { ExtensionSettings } from "../extensions/index.tsx"
import { ManifestEditor } from "./editor.tsx"
import { Library } from "./library.tsx"
import { ListingDetail } from "./listing.tsx"
import { EXAMPLE } from "./manifest-text.ts"
import type { Message, Model } from "./message.ts"
import { type PageProps, Store } from "./store.tsx"
import { type Args, initial, stepBack, update } from "./update.ts"

/**
 * The custom mod button opens the editor without a message of its own: putting the example text in
 * the draft makes it non-null, and view then shows the editor.
 */
const Switcher = ({ model: { page }, shown, send }: PageProps) => (
  <div class="mod-pages">
    <SegmentedChoice
      label="Extension source"
      options={[
        { value: "Store", label: "Vesk Store", glyph: "puzzle" },
        { value: "Library", label: `Installed · ${shown.mods.length}` },
        { value: "Chrome", label: "Chrome" },
      ]}
      current={page}
      message={(page): Message => ({ _tag: "ChangedPage", page })}
      send={send}
    />
    <Button onClick={() => send({ _tag: "EditedManifest", value: EXAMPLE })}>
      {glyphIcon("code")}
      Custom mod
    </Button>
  </div>
)

/**
 * The draft is tested before the listing, so an editor opened over a listing hides it, and closing
 * the editor reveals it again. stepBack follows the same order.
 */
const view = (props: PageProps) => {
  const { page, draft, listing } = props.model
  if (draft !== null) return <ManifestEditor {...props} />
  if (listing !== null) return <ListingDetail {...props} />
  return (
    <>
      <Switcher {...props} />
      {page === "Store" ? <Store {...props} /> : null}
      {page === "Library" ? <Library {...props} /> : null}
      {page === "Chrome" ? <ExtensionSettings shown={props.shown} /> : null}
    </>
  )
}

// It comes before the dialog's own.
const takesBack = onDocument(
  "keydown",
  (event) => (event.key === "Escape" && !event.isComposing ? ({ _tag: "PressedEscape" } as const) : undefined),
  { capture: true, preventDefault: true },
)

/** The mods of the shown profile: the store, what is installed, and the manifest editor. Give it the profile as its key. */
export const ModSettings = component<Args, Model, Message>({
  name: "ModSettings",
  init: () => [initial],
  update,
  // With nothing to take back there is no listener, so Escape is left to the dialog. Listening all
  // the time would swallow the key that closes it.
  subscriptions: (model) => (stepBack(model) === null ? [] : [takesBack]),
  view: (model, send, { shown }) =>
    // A private profile has no mods.
    privateOnScreen(shown) ? <ExtensionSettings shown={shown} /> : view({ model, shown, send }),
})
