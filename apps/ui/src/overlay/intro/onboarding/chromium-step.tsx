/*
 * Offers bookmarks and history from one profile of a Chromium browser, or tells how the import
 * stands. Which profile is meant comes from `chromiumChoice`, worked out from the step's model and
 * the browser state together. Choosing another profile or pressing a part only sends a message;
 * the cards are drawn anew from the model that results. The choice needs both a "Ready" import and
 * a chosen profile, and everything else goes to the told view.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import type { ChromiumProfile } from "@ferrune/protocol"
import {
  BrowserCards,
  browserColors,
  chromiumTold,
  HISTORY_COLOURS,
  importableProfiles,
  profileLabel,
} from "../../chromium-import/index.ts"
import { countLabel } from "../../counts.ts"
import { ImportCard, type ImportTold } from "../../import-sheet/index.ts"
import { StepFooter, StepHeading, type StepProps, stepNote } from "./pieces.tsx"
import { chromiumChoice } from "./steps.ts"
import { ToldInStep } from "./told-in-step.tsx"

/**
 * `bookmarks` is a number and `history` a yes or no, so the first card can name an amount and the
 * second can't. Each is left out when the profile has none, and both are inert while the import
 * runs.
 */
const partCards = ({ model, send }: StepProps, { browser, bookmarks, history }: ChromiumProfile) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own
  <div class="import-cards" role="group" aria-label="What to bring over" inert={model.chromiumImporting}>
    {bookmarks === 0 ? null : (
      <ImportCard
        colours={browserColors[browser]}
        swatch={glyphIcon("pin")}
        title="Bookmarks"
        meta={`${countLabel(bookmarks, "bookmark", "bookmarks")}, pinned in one folder`}
        picked={model.chromiumBookmarks}
        press={() => send({ _tag: "ClickedChromiumPart", part: "chromiumBookmarks" })}
      />
    )}
    {history ? (
      <ImportCard
        colours={HISTORY_COLOURS}
        swatch={glyphIcon("reopen")}
        title="History"
        meta="So the address bar knows your sites"
        picked={model.chromiumHistory}
        press={() => send({ _tag: "ClickedChromiumPart", part: "chromiumHistory" })}
      />
    ) : null}
  </div>
)

/**
 * The browser cards appear only when at least two profiles can be imported, since one leaves
 * nothing to choose. The reason for missing bookmarks is given only when the count is 0; with some
 * bookmarks found, the card stands there instead.
 */
const readyView = (props: StepProps, profiles: ReadonlyArray<ChromiumProfile>, profile: ChromiumProfile) => (
  <>
    <StepHeading
      titleId={props.titleId}
      title="Bring your bookmarks"
      detail={`From ${profileLabel(profile, profiles)}, which stays exactly as it is.`}
    />
    {importableProfiles(profiles).length < 2 ? null : (
      <BrowserCards
        profiles={profiles}
        chosen={profile}
        choose={(id) => props.send({ _tag: "ClickedChromiumProfile", id })}
      />
    )}
    {partCards(props, profile)}
    {profile.bookmarks === 0 && profile.bookmarksProblem !== null ? stepNote("pin", profile.bookmarksProblem) : null}
    {stepNote("lock", "Passwords and sign-ins stay where they are.")}
    <StepFooter model={props.model} send={props.send} skippable />
  </>
)

/**
 * What `chromiumTold` is given beside the import's state, so that this step has its own words for
 * the search.
 */
const SCANNING: ImportTold = {
  _tag: "Scanning",
  title: "Looking for Chrome…",
  detail: "Finding your bookmarks and history in Chrome, Edge, Brave and the like.",
  bars: 2,
}

export const ChromiumStep = (props: StepProps) => {
  const { model, shown } = props
  const { chromiumImport } = shown
  // `browser` comes after the spread and so wins over a field of that name in the model. The
  // choice is thus made from the very state that is being drawn.
  const choice = chromiumChoice({ ...model, browser: shown })
  // Being "Ready" isn't enough: without a choice there is no profile to draw cards for, and
  // `chromiumTold` has to speak for that case too.
  return chromiumImport?._tag === "Ready" && choice !== undefined ? (
    readyView(props, chromiumImport.profiles, choice.profile)
  ) : (
    <ToldInStep {...props} told={chromiumTold(chromiumImport, SCANNING)} />
  )
}
