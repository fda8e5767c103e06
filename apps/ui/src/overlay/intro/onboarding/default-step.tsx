/*
 * Draws the step that offers to make this the default browser, in one of two forms picked by
 * `defaultBrowser` in the browser state. The footer gets its button's label and effect from
 * `primaryAction`, so only the wording and the skip button are settled here.
 */
import { StepFooter, StepHeading, type StepProps, stepNote } from "./pieces.tsx"

export const DefaultStep = ({ model, shown, send, titleId }: StepProps) => {
  // Seen when the flag turns true while the step is open: `shownSteps` keeps the current step,
  // though `nextStep` would no longer pick it.
  if (shown.defaultBrowser) {
    return (
      <>
        <StepHeading
          titleId={titleId}
          title="Ferrune is your default browser"
          detail="Links from other apps open here from now on."
        />
        <StepFooter model={model} send={send} />
      </>
    )
  }
  return (
    <>
      <StepHeading
        titleId={titleId}
        title="Open links in Ferrune"
        detail="Make Ferrune your default browser, and links from other apps open here, in a little window that stays out of your way."
      />
      {shown.defaultBrowserRoute === "Settings"
        ? stepNote(
            "gear",
            "Windows asks you to choose it there: Ferrune opens Settings at its own page, where you pick it for web links.",
          )
        : null}
      <StepFooter model={model} send={send} skippable />
    </>
  )
}
