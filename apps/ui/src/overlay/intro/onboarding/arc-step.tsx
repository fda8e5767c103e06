/*
 * Offers what can be brought from Arc, or tells how the import stands when there is nothing to
 * choose. Only a "Ready" import has a library, from which each card is built if it holds something
 * of that kind. What is picked lives in the step's model: a card reads one field of it and, when
 * pressed, sends a message that names the same field. The heading, footer and notes are shared
 * with other steps.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import type { ArcLibrary } from "@ferrune/protocol"
import { EXTENSION_COLOURS, FAVORITES_COLOURS, SIGN_IN_COLOURS } from "../../arc-import/colours.ts"
import { arcTold, extensionsToInstall, signInsOf } from "../../arc-import/index.ts"
import { countLabel, joinList } from "../../counts.ts"
import { ImportCard, tileStrip } from "../../import-sheet/index.ts"
import { StepFooter, StepHeading, type StepProps, stepNote } from "./pieces.tsx"
import { ToldInStep } from "./told-in-step.tsx"

const tabsCard = ({ model, send }: StepProps, { favorites, spaces }: ArcLibrary) => {
  // Pinned tabs are gathered from all spaces and share one card, and one choice, with the
  // favorites. The card is left out only when both are missing.
  const pinned = spaces.flatMap((space) => space.pinned)
  if (favorites.length + pinned.length === 0) return null
  // A kind with no entries adds no phrase, so the line never speaks of zero favorites or joins on
  // to nothing.
  const phrases = [
    ...(favorites.length > 0 ? [countLabel(favorites.length, "favorite", "favorites")] : []),
    ...(pinned.length > 0 ? [countLabel(pinned.length, "pinned tab", "pinned tabs")] : []),
  ]
  return (
    <ImportCard
      colours={FAVORITES_COLOURS}
      swatch={glyphIcon("star")}
      title="Tabs"
      meta={joinList(phrases, " and ")}
      picked={model.arcTabs}
      press={() => send({ _tag: "ClickedArcPart", part: "arcTabs" })}
    >
      {tileStrip([...favorites, ...pinned], 5)}
    </ImportCard>
  )
}

const signInsCard = ({ model, send }: StepProps, library: ArcLibrary) => {
  // Undefined means there is nothing to offer. The note about decryption in `readyView` asks the
  // same function, so card and note appear together.
  const signIns = signInsOf(library)
  return signIns === undefined ? null : (
    <ImportCard
      colours={SIGN_IN_COLOURS}
      swatch={glyphIcon("key")}
      title="Sign-ins"
      meta={`Stay signed in to ${countLabel(signIns.sites, "site", "sites")}`}
      picked={model.arcSignIns}
      press={() => send({ _tag: "ClickedArcPart", part: "arcSignIns" })}
    />
  )
}

const extensionsCard = ({ model, send }: StepProps, library: ArcLibrary) => {
  // Counts what `extensionsToInstall` returns, so the card disappears when that list is empty,
  // whatever else the library holds.
  const { length } = extensionsToInstall(library)
  return length === 0 ? null : (
    <ImportCard
      colours={EXTENSION_COLOURS}
      swatch={glyphIcon("puzzle")}
      title="Extensions"
      meta={`${countLabel(length, "extension", "extensions")} from the Chrome Web Store`}
      picked={model.arcExtensions}
      press={() => send({ _tag: "ClickedArcPart", part: "arcExtensions" })}
    />
  )
}

/**
 * The cards turn inert once the import is asked for, so the choice can't change under it. The
 * footer lies outside that group and isn't affected.
 */
const readyView = (props: StepProps, library: ArcLibrary) => (
  <>
    <StepHeading
      titleId={props.titleId}
      title="Bring Arc with you"
      detail="Pick what comes along. Arc stays exactly as it is."
    />
    {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own */}
    <div class="import-cards" role="group" aria-label="What to bring over" inert={props.model.importing}>
      {tabsCard(props, library)}
      {signInsCard(props, library)}
      {extensionsCard(props, library)}
    </div>
    {signInsOf(library) === undefined
      ? null
      : stepNote("lock", "Sign-ins are decrypted on this Mac and never leave it.")}
    <StepFooter model={props.model} send={props.send} skippable />
  </>
)

export const ArcStep = (props: StepProps) => {
  const { arcImport } = props.shown
  // A missing import state also takes the second branch, so `arcTold` is given it as well as the
  // stages before and after "Ready".
  return arcImport?._tag === "Ready" ? (
    readyView(props, arcImport.library)
  ) : (
    <ToldInStep {...props} told={arcTold(arcImport)} />
  )
}
