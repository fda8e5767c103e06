/*
 * Turns the model's current step into its contents and its row of dots. The live onboarding and
 * the rehearsal both draw through these functions, so the two have the same markup inside a step.
 */
import type { ComponentType } from "preact"
import { ArcStep } from "./arc-step.tsx"
import { ChromiumStep } from "./chromium-step.tsx"
import { DefaultStep } from "./default-step.tsx"
import type { StepProps } from "./pieces.tsx"
import { type Model, type OnboardingStep, shownSteps } from "./steps.ts"
import { ThemeStep } from "./theme-step.tsx"
import { WelcomeStep } from "./welcome-step.tsx"

/**
 * Being a full record over `OnboardingStep`, this fails to type-check when a step is added without
 * a view.
 */
const contents: Readonly<Record<OnboardingStep, ComponentType<StepProps>>> = {
  Welcome: WelcomeStep,
  Arc: ArcStep,
  Chromium: ChromiumStep,
  Theme: ThemeStep,
  Default: DefaultStep,
}

/** Another key draws the step anew, and its entrance is played again. */
const stageOf = ({ step }: Model, { arcImport, chromiumImport, defaultBrowser }: StepProps["shown"]): string => {
  // Only the tag goes into the key, such as `Arc Importing`. Progress from 1 to 2 finished parts
  // therefore updates the step in place, without a new entrance.
  if (step === "Arc") return `${step} ${arcImport?._tag}`
  if (step === "Chromium") return `${step} ${chromiumImport?._tag}`
  return step === "Default" ? `${step} ${defaultBrowser}` : step
}

export const stepContents = (props: StepProps) => {
  const Contents = contents[props.model.step]
  return (
    <div key={stageOf(props.model, props.shown)} class="step-contents">
      <Contents {...props} />
    </div>
  )
}

export const stepDots = (model: Pick<Model, "browser" | "step">) => {
  const steps = shownSteps(model)
  // Always found, since `shownSteps` keeps the current step. With Welcome and Theme shown and
  // Theme open, this is 1 and the label reads "Step 2 of 2".
  const at = steps.indexOf(model.step)
  return (
    <div class="step-dots" role="img" aria-label={`Step ${at + 1} of ${steps.length}`} style={{ "--at": String(at) }}>
      {steps.map((step) => (
        <span key={step} />
      ))}
    </div>
  )
}
