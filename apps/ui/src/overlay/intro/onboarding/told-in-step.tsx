/*
 * Draws one of three layouts according to the stage in `told`, each with the shared heading and
 * footer. The footer's button doesn't depend on `told`: it is worked out from the model's browser
 * state.
 */
import { ImportProgress, type ImportTold, keychainNote, placeholderBars } from "../../import-sheet/index.ts"
import { StepFooter, StepHeading, type StepProps } from "./pieces.tsx"

/** An import as a step tells of it, more briefly than its sheet. */
export const ToldInStep = ({ told, titleId, model, send }: StepProps & { readonly told: ImportTold }) => {
  switch (told._tag) {
    // While the scan runs the primary button only waits, so "Not Now" is the way on for a user who
    // doesn't want to.
    case "Scanning":
      return (
        <>
          <StepHeading titleId={titleId} title={told.title} detail={told.detail} />
          {placeholderBars(told)}
          <StepFooter model={model} send={send} skippable />
        </>
      )
    // No skip button is needed, since the primary action is already to go on once an import runs.
    case "Importing":
      return (
        <>
          <StepHeading titleId={titleId} title="Moving you in…" detail={told.step} />
          <ImportProgress {...told} />
          {told.opensKeychain ? keychainNote() : null}
          <StepFooter model={model} send={send} note="No need to wait: the import keeps going." />
        </>
      )
    // Skipped items and problems get an element only if there are some, so a clean import shows
    // just its title and summary.
    case "Done":
      return (
        <>
          <StepHeading titleId={titleId} title={told.title} detail={told.summary} />
          {told.skipped === null ? null : <p class="step-detail">{told.skipped}</p>}
          {told.problems.length === 0 ? null : (
            <ul class="step-problems">
              {told.problems.map((problem) => (
                <li key={problem}>{problem}</li>
              ))}
            </ul>
          )}
          <StepFooter model={model} send={send} />
        </>
      )
  }
}
