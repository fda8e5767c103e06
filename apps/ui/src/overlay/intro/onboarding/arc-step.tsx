import { glyphIcon } from "@ferrune/interface/kit"
import type { ArcImport, ArcLibrary } from "@ferrune/protocol"
import { EXTENSION_COLOURS, FAVORITES_COLOURS, SIGN_IN_COLOURS } from "../../arc-import/colours.ts"
import {
  ARC_STEP_TEXTS,
  type ArcDone,
  arcDoneCounts,
  arcDoneTitle,
  arcSkippedText,
  extensionsToInstall,
  keychainNote,
  nothingAdded,
  signInsOf,
} from "../../arc-import/index.ts"
import { countLabel, joinList } from "../../counts.ts"
import { ImportCard, ImportProgress, placeholderBars, tileStrip } from "../../import-sheet/index.ts"
import { doneProblems, StepFooter, StepHeading, type StepProps, stepNote } from "./pieces.tsx"

const tabsCard = ({ model, send }: StepProps, { favorites, spaces }: ArcLibrary) => {
  const pinned = spaces.flatMap((space) => space.pinned)
  if (favorites.length + pinned.length === 0) return null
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

const importingView = (
  { titleId, model, send }: StepProps,
  { step, finished, total }: Extract<ArcImport, { _tag: "Importing" }>,
) => (
  <>
    <StepHeading titleId={titleId} title="Moving you in…" detail={ARC_STEP_TEXTS[step]} />
    <ImportProgress part={Math.max(0.04, total === 0 ? 0 : finished / total)} finished={finished} total={total} />
    {step === "Cookies" ? keychainNote() : null}
    <StepFooter model={model} send={send} note="No need to wait: the import keeps going." />
  </>
)

const summaryOf = (done: ArcDone): string => {
  const counts = arcDoneCounts(done).map(({ count, noun }) => `${count} ${noun}`)
  return counts.length === 0 ? nothingAdded(done) : `Brought over ${joinList(counts, " and ")}.`
}

export const ArcStep = (props: StepProps) => {
  const { model, shown, send, titleId } = props
  const stage = shown.arcImport
  switch (stage?._tag) {
    case "Ready":
      return readyView(props, stage.library)
    case "Importing":
      return importingView(props, stage)
    case "Done":
      return (
        <>
          <StepHeading titleId={titleId} title={arcDoneTitle(stage)} detail={summaryOf(stage)} />
          {doneProblems(arcSkippedText(stage), stage.problems)}
          <StepFooter model={model} send={send} />
        </>
      )
    default:
      return (
        <>
          <StepHeading
            titleId={titleId}
            title="Looking through Arc…"
            detail="Finding your Favorites, pinned tabs, sign-ins and extensions."
          />
          {placeholderBars(3)}
          <StepFooter model={model} send={send} skippable />
        </>
      )
  }
}
