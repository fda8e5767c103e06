/*
 * Draws the sheet that brings bookmarks and history over from another browser. In the Ready stage
 * it offers profiles and cards to pick from; in the others it shows the texts that chromiumTold
 * gives for the stage. Clicks are sent as messages to update, and the wording and the selection
 * come from the functions in profiles.ts, so the views here only put them together.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import { focusElement } from "@ferrune/interface/runtime"
import { type ChromiumProfile, hasOverlay } from "@ferrune/protocol"
import { countLabel } from "../counts.ts"
import { entersSheet, ImportCard, ImportSheet, SheetFooter, SheetHeader, ToldInSheet } from "../import-sheet/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { BrowserCards } from "./browser-cards.tsx"
import {
  browserColors,
  chosenProfile,
  chromiumImportLabel,
  chromiumNothingPicked,
  chromiumSelectionOf,
  HISTORY_COLOURS,
  importableProfiles,
  profileLabel,
} from "./profiles.ts"
import { chromiumTold } from "./told.ts"
import { type ChromiumMessage, followed, type Own, SHEET, UNTOUCHED, update } from "./update.ts"

type Props = LayerProps<Own, ChromiumMessage>

const GLOW = ["#4285f4", "#34a853", "var(--accent)", "var(--ember)"]

/**
 * Shown when the scan has ended but no profile has anything to bring, so closing is the one thing
 * to do.
 */
const nothingView = (close: () => void) => (
  <>
    <SheetHeader
      name={SHEET}
      title="No other browser here"
      detail="Ferrune looked for Chrome, Edge, Brave, Vivaldi and Chromium on this computer and found no bookmarks or history to bring over."
    />
    <SheetFooter primary={{ label: "Close", press: close }} />
  </>
)

const bookmarksCard = ({ model, send }: Props, profile: ChromiumProfile) => {
  const { bookmarks, bookmarksProblem, browser } = profile
  // A profile without bookmarks gets no card, unless reading them failed. Then the card tells the
  // problem, and picked is undefined, as there is nothing to pick.
  if (bookmarks === 0 && bookmarksProblem === null) return null
  return (
    <ImportCard
      colours={browserColors[browser]}
      swatch={glyphIcon("pin")}
      title="Bookmarks"
      meta={
        bookmarks === 0
          ? (bookmarksProblem ?? "")
          : `${countLabel(bookmarks, "bookmark", "bookmarks")} as Pinned tabs, in one folder`
      }
      picked={bookmarks === 0 ? undefined : !model.leftBookmarks}
      press={() => send({ _tag: "ClickedBookmarks" })}
    />
  )
}

/**
 * Has no empty case of its own, since readyView draws it only for a profile with history.
 */
const historyCard = ({ model, send }: Props) => (
  <ImportCard
    colours={HISTORY_COLOURS}
    swatch={glyphIcon("reopen")}
    title="History"
    meta="The sites you visit, for the address bar to suggest"
    picked={!model.leftHistory}
    press={() => send({ _tag: "ClickedHistory" })}
  />
)

/**
 * The choice of browser appears only from two importable profiles on; with a single one the
 * heading above the cards already names it.
 */
const readyView = (props: Props, profiles: ReadonlyArray<ChromiumProfile>, close: () => void) => {
  const { model, send } = props
  const profile = chosenProfile(model, profiles)
  // chosenProfile falls back to the first importable profile, so undefined means that there is
  // none at all.
  if (profile === undefined) return nothingView(close)
  // The label and the disabled state of the button both come from this selection, which leaves out
  // what the profile lacks. A profile with history alone gives "Import History" although its
  // bookmarks were never clicked away.
  const selection = chromiumSelectionOf(model, profile)
  return (
    <>
      <SheetHeader
        name={SHEET}
        title="Bring your bookmarks along"
        detail="Pick a browser. It stays exactly as it is, and importing again only adds what’s new."
      />
      <div class="import-choices">
        {importableProfiles(profiles).length > 1 ? (
          <>
            <h3>From</h3>
            <BrowserCards
              profiles={profiles}
              chosen={profile}
              choose={(id) => props.send({ _tag: "ClickedProfile", id })}
            />
          </>
        ) : null}
        <h3>From {profileLabel(profile, profiles)}</h3>
        <div class="import-cards">
          {bookmarksCard(props, profile)}
          {profile.history ? historyCard(props) : null}
        </div>
      </div>
      <SheetFooter
        note="Passwords and sign-ins stay where they are."
        quiet={{ label: "Not Now", press: close }}
        primary={{
          label: model.importing ? "Importing…" : chromiumImportLabel(selection, profile),
          press: () => send({ _tag: "ClickedImport" }),
          disabled: model.importing || chromiumNothingPicked(selection),
        }}
      />
    </>
  )
}

/**
 * Ready is the one stage with something to choose. The others, and a state that has no stage yet,
 * share one view and differ in what chromiumTold says.
 */
const contents = (props: Props) => {
  const close = () => props.send({ _tag: "ClickedClose" })
  const stage = props.shown.chromiumImport
  if (stage?._tag === "Ready") return readyView(props, stage.profiles, close)
  const stop = () => props.send({ _tag: "ClickedStop" })
  return <ToldInSheet name={SHEET} told={chromiumTold(stage)} close={close} stop={stop} />
}

export const ChromiumImport = defineLayer<Own, ChromiumMessage>({
  name: "ChromiumImport",
  class: "import-layer",
  shows: (state) => (hasOverlay(state, "ChromiumImport") ? "import" : null),
  exitMillis: 170,
  initial: UNTOUCHED,
  // Each opening forgets earlier choices and puts the focus on the sheet.
  opened: () => [UNTOUCHED, [focusElement(`${SHEET}.sheet`)]],
  followed,
  update,
  subscriptions: () => [entersSheet],
  // Before the state has a stage the sheet is set up as for a scan. It learns of the asked-for
  // import from the model, which knows of the click before the state does.
  view: (props) => (
    <ImportSheet
      name={SHEET}
      stage={props.shown.chromiumImport?._tag ?? "Scanning"}
      leaving={!props.open}
      importing={props.model.importing}
      glow={GLOW}
    >
      {contents(props)}
    </ImportSheet>
  ),
})
