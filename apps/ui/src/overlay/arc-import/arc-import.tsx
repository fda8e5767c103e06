import { glyphIcon } from "@ferrune/interface/kit"
import { focusElement } from "@ferrune/interface/runtime"
import { type ArcImport as ArcImportState, type ArcLibrary, hasOverlay } from "@ferrune/protocol"
import {
  entersSheet,
  ImportProgress,
  ImportSheet,
  placeholderBars,
  problemList,
  SheetFooter,
  SheetHeader,
} from "../import-sheet/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { arcCards } from "./cards.tsx"
import { arcGlow } from "./colours.ts"
import {
  ARC_STEP_TEXTS,
  type ArcDone,
  arcDoneCounts,
  arcDoneTitle,
  arcImportLabel,
  arcSelectionOf,
  arcSkippedText,
  nothingAdded,
  nothingPicked,
  nothingToBring,
} from "./library.ts"
import { type ArcMessage, followed, foundLibrary, type Own, SHEET, UNTOUCHED, update } from "./update.ts"

type Props = LayerProps<Own, ArcMessage>

const scanningView = (close: () => void) => (
  <>
    <SheetHeader
      name={SHEET}
      title="Looking through Arc…"
      detail="Finding your Favorites, pinned tabs, sign-ins and extensions."
    />
    {placeholderBars(3)}
    <SheetFooter quiet={{ label: "Not Now", press: close }} />
  </>
)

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

/** The system asks for a password by a name that means nothing to most people. */
export const keychainNote = () => (
  <p class="import-lock soft">
    {glyphIcon("lock")}
    <span>
      macOS may ask to let Ferrune use <b>“Arc Safe Storage”</b> from your Keychain. It’s fine to allow it: that is the
      key to Arc’s sign-ins, and they stay on this Mac.
    </span>
  </p>
)

const importingView = (
  { send }: Props,
  { step, finished, total }: Extract<ArcImportState, { _tag: "Importing" }>,
  close: () => void,
) => (
  <>
    <SheetHeader name={SHEET} title="Moving you in…" detail="Bringing everything over. This can take a little while." />
    <ImportProgress
      part={Math.max(0.04, total === 0 ? 0 : Math.min(1, finished / total))}
      text={`${ARC_STEP_TEXTS[step]}${total > 0 ? ` ${Math.min(finished + 1, total)} of ${total}` : ""}`}
      finished={finished}
      total={total}
    />
    {step === "Cookies" ? keychainNote() : null}
    <SheetFooter
      note="Hide this if you like. The import keeps going."
      stop={{ label: "Stop", press: () => send({ _tag: "ClickedStop" }) }}
      quiet={{ label: "Hide", press: close }}
    />
  </>
)

const summary = (done: ArcDone) => {
  const counts = arcDoneCounts(done)
  if (counts.length === 0) return <p>{nothingAdded(done)}</p>
  const joiner = (at: number) => (at === 0 ? "" : at === counts.length - 1 ? " and " : ", ")
  return (
    <p>
      Brought over{" "}
      {counts.map(({ count, noun }, at) => (
        <span key={noun}>
          {joiner(at)}
          <b>{count}</b> {noun}
        </span>
      ))}
      .
    </p>
  )
}

const doneView = (done: ArcDone, close: () => void) => {
  const skipped = arcSkippedText(done)
  return (
    <>
      <SheetHeader name={SHEET} title={arcDoneTitle(done)} done={arcDoneCounts(done).length > 0} />
      <div class="import-summary">
        {summary(done)}
        {skipped === null ? null : <p class="soft">{skipped}</p>}
        {problemList(done.problems)}
      </div>
      <SheetFooter primary={{ label: "Done", press: close }} />
    </>
  )
}

const contents = (props: Props) => {
  const close = () => props.send({ _tag: "ClickedClose" })
  const stage = props.shown.arcImport
  switch (stage?._tag) {
    case undefined:
    case "Scanning":
      return scanningView(close)
    case "NotFound":
      return notFoundView(close)
    case "Failed":
      return failedView(props, stage.reason, close)
    case "Ready":
      return readyView(props, stage.library, close)
    case "Importing":
      return importingView(props, stage, close)
    case "Done":
      return doneView(stage, close)
  }
}

export const ArcImport = defineLayer<Own, ArcMessage>({
  name: "ArcImport",
  class: "import-layer",
  shows: (state) => (hasOverlay(state, "ArcImport") ? "import" : null),
  exitMillis: 170,
  initial: UNTOUCHED,
  opened: () => [UNTOUCHED, [focusElement(`${SHEET}.sheet`)]],
  followed,
  update,
  subscriptions: () => [entersSheet],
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
