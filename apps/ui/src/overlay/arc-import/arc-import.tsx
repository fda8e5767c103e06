/*
 * Shows the import from Arc as a sheet, with a view for each stage of the browser's arcImport. A
 * library that is ready gets cards to pick from, a missing or unreadable one gets an explanation,
 * and every other stage, or none at all, is told through ToldInSheet. The views only send
 * messages, which update handles. The model keeps what the user leaves out, and readyView sets
 * that against the library to get the selection, the button's label and whether it can be pressed.
 */
import { focusElement } from "@ferrune/interface/runtime"
import { type ArcLibrary, hasOverlay } from "@ferrune/protocol"
import { entersSheet, ImportSheet, SheetFooter, SheetHeader, ToldInSheet } from "../import-sheet/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { arcCards } from "./cards.tsx"
import { arcGlow } from "./colours.ts"
import { arcImportLabel, arcSelectionOf, nothingPicked, nothingToBring } from "./library.ts"
import { arcTold } from "./told.tsx"
import { type ArcMessage, followed, foundLibrary, type Own, SHEET, UNTOUCHED, update } from "./update.ts"

type Props = LayerProps<Own, ArcMessage>

const notFoundView = (close: () => void) => (
  <>
    <SheetHeader
      name={SHEET}
      title="Arc isn’t on this computer"
      detail="Ferrune looked for Arc’s sidebar and didn’t find one. If you use Arc on another computer, open Ferrune there to bring it over."
    />
    <SheetFooter primary={{ label: "Close", press: close }} />
  </>
)

/**
 * The reason comes with the Failed stage and is shown as it stands. Trying again is a message like
 * any other, so the click and Enter can share one path through update.
 */
const failedView = ({ send }: Props, reason: string, close: () => void) => (
  <>
    <SheetHeader
      name={SHEET}
      title="Couldn’t read Arc’s sidebar"
      detail="Nothing was brought over, and nothing changed in Arc."
    />
    <div class="import-summary">
      <p>{reason}</p>
    </div>
    <SheetFooter
      quiet={{ label: "Close", press: close }}
      primary={{ label: "Try Again", press: () => send({ _tag: "ClickedTryAgain" }) }}
    />
  </>
)

const readyView = (props: Props, library: ArcLibrary, close: () => void) => {
  const { model, send } = props
  // This looks at the library, not at the choices. With nothing to bring, the import button is
  // gone and the quiet one reads "Close"; with everything left out by hand, the button stays but
  // is disabled and reads "Nothing Picked".
  const empty = nothingToBring(library)
  const selection = arcSelectionOf(model, library)
  const primary = {
    label: model.importing ? "Importing…" : arcImportLabel(selection, library),
    press: () => send({ _tag: "ClickedImport" }),
    disabled: model.importing || nothingPicked(selection, library),
  }
  return (
    <>
      <SheetHeader
        name={SHEET}
        title={empty ? "Arc has nothing to bring" : "Bring Arc with you"}
        detail={
          empty
            ? "There is nothing in Arc that Ferrune doesn’t have already."
            : "Pick what comes along. Arc stays exactly as it is."
        }
      />
      {arcCards(props, library)}
      <SheetFooter quiet={{ label: empty ? "Close" : "Not Now", press: close }} {...(empty ? {} : { primary })} />
    </>
  )
}

const contents = (props: Props) => {
  const close = () => props.send({ _tag: "ClickedClose" })
  const stage = props.shown.arcImport
  switch (stage?._tag) {
    case "NotFound":
      return notFoundView(close)
    case "Failed":
      return failedView(props, stage.reason, close)
    case "Ready":
      return readyView(props, stage.library, close)
    default:
      return (
        <ToldInSheet
          name={SHEET}
          told={arcTold(stage ?? null)}
          close={close}
          stop={() => props.send({ _tag: "ClickedStop" })}
        />
      )
  }
}

export const ArcImport = defineLayer<Own, ArcMessage>({
  name: "ArcImport",
  class: "import-layer",
  // Gives the same value at every stage, so going from Scanning to Ready changes the contents but
  // not whether the layer shows.
  shows: (state) => (hasOverlay(state, "ArcImport") ? "import" : null),
  exitMillis: 170,
  initial: UNTOUCHED,
  // Each opening starts from UNTOUCHED, so what was left out the last time is picked again.
  opened: () => [UNTOUCHED, [focusElement(`${SHEET}.sheet`)]],
  followed,
  update,
  subscriptions: () => [entersSheet],
  // The glow is worked out from the model and the library together, so it changes as spaces are
  // picked or left. A stage that is still missing counts as "Scanning".
  view: (props) => (
    <ImportSheet
      name={SHEET}
      stage={props.shown.arcImport?._tag ?? "Scanning"}
      leaving={!props.open}
      importing={props.model.importing}
      glow={arcGlow(props.model, foundLibrary(props.shown))}
    >
      {contents(props)}
    </ImportSheet>
  ),
})
