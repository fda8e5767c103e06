/*
 * Defines the onboarding's model and derives from it which steps are shown, which comes next and
 * what the primary action is. Everything is worked out afresh from the latest browser state, so
 * the dots and the next step can change while a step is open. The footer and `update` both ask
 * `primaryAction`, which keeps a button's label and its effect in agreement.
 */
import type { ArcSelection, BrowserState, ChromiumProfile, ChromiumSelection } from "@ferrune/protocol"
import {
  arcImportLabel,
  arcPresence,
  arcSelectionOf,
  extensionsToInstall,
  nothingPicked,
} from "../../arc-import/index.ts"
import {
  chosenProfile,
  chromiumImportLabel,
  chromiumNothingPicked,
  chromiumPresence,
  chromiumSelectionOf,
} from "../../chromium-import/index.ts"

/**
 * The order is the order of the walk: `nextStep` looks only behind the current entry, so a step
 * once left isn't entered again.
 */
const ONBOARDING_STEPS = ["Welcome", "Arc", "Chromium", "Theme", "Default"] as const
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number]

type Choices = {
  readonly arcTabs: boolean
  readonly arcSignIns: boolean
  readonly arcExtensions: boolean
  /** Null until the switch is touched. */
  readonly shareUsage: boolean | null
  /**
   * Null until a profile is clicked; `chosenProfile` settles which one is used.
   */
  readonly chromiumPicked: string | null
  readonly chromiumBookmarks: boolean
  readonly chromiumHistory: boolean
}

export type Model = Choices & {
  readonly browser: BrowserState | null
  readonly step: OnboardingStep
  /** The step is fading out. */
  readonly leaving: boolean
  /** Imports that were asked for, until the state says more. */
  readonly importing: boolean
  /**
   * Kept apart from `importing`, so asking for one import doesn't lock the choices of the other.
   */
  readonly chromiumImporting: boolean
  readonly finished: boolean
}

type Known = Pick<BrowserState, "arcImport" | "chromiumImport" | "defaultBrowser">
/**
 * Used while `browser` is null. With `defaultBrowser` false the last step is counted in, so an
 * early "next" doesn't end the onboarding.
 */
const UNKNOWN: Known = { arcImport: null, chromiumImport: null, defaultBrowser: false }

/** A step whose scan still runs is shown with it. */
const isIncluded = (step: OnboardingStep, state: Known): boolean => {
  switch (step) {
    case "Arc":
      return arcPresence(state) !== "Absent"
    case "Chromium":
      return chromiumPresence(state) !== "Absent"
    case "Default":
      return !state.defaultBrowser
    default:
      return true
  }
}

/**
 * The current step is kept even when it is no longer included, so a step whose scan found nothing
 * still has its dot while it fades out.
 */
export const shownSteps = ({ browser, step }: Pick<Model, "browser" | "step">): ReadonlyArray<OnboardingStep> =>
  ONBOARDING_STEPS.filter((one) => one === step || isIncluded(one, browser ?? UNKNOWN))

/**
 * Undefined once no later step is included, which callers take as the end. From Arc, with no
 * Chromium import to offer, it gives Theme.
 */
export const nextStep = ({ browser, step }: Pick<Model, "browser" | "step">): OnboardingStep | undefined =>
  ONBOARDING_STEPS.slice(ONBOARDING_STEPS.indexOf(step) + 1).find((one) => isIncluded(one, browser ?? UNKNOWN))

/** A user who was never asked sees the switch on. */
export const sharesUsage = ({ browser, shareUsage }: Pick<Model, "browser" | "shareUsage">): boolean =>
  browser !== null && (shareUsage ?? (!browser.usageAsked || browser.usageSharing))

/**
 * Undefined unless the scan is ready, because the selection names items from the library that was
 * found.
 */
export const arcSelection = ({ browser, ...choices }: Model): ArcSelection | undefined => {
  const found = browser?.arcImport
  if (found?._tag !== "Ready") return undefined
  const { library } = found
  // The step offers whole parts, while the selection is built from what is left out. With tabs off
  // and spaces `a` and `b`, favourites are left out and `leftSpaces` is both ids; with tabs on it
  // is empty.
  const leftOut = {
    leftFavorites: !choices.arcTabs,
    leftSpaces: choices.arcTabs ? [] : library.spaces.map(({ id }) => id),
    leftCookies: !choices.arcSignIns,
    leftExtensions: choices.arcExtensions ? [] : extensionsToInstall(library).map(({ id }) => id),
  }
  return arcSelectionOf(leftOut, library)
}

/**
 * Profile and selection come from one lookup, so the button's label and the command sent are about
 * the same profile.
 */
export const chromiumChoice = (
  model: Pick<Model, "browser" | "chromiumPicked" | "chromiumBookmarks" | "chromiumHistory">,
): { readonly profile: ChromiumProfile; readonly selection: ChromiumSelection } | undefined => {
  const found = model.browser?.chromiumImport
  const profile = found?._tag === "Ready" ? chosenProfile({ picked: model.chromiumPicked }, found.profiles) : undefined
  if (profile === undefined) return undefined
  const left = { leftBookmarks: !model.chromiumBookmarks, leftHistory: !model.chromiumHistory }
  return { profile, selection: chromiumSelectionOf(left, profile) }
}

type PrimaryAction = {
  readonly kind: "Advance" | "Import" | "ImportChromium" | "MakeDefault" | "Wait"
  readonly label: string
}

const waitFor = (label: string): PrimaryAction => ({ kind: "Wait", label })

/**
 * The order of the checks matters. A running scan waits, and any stage but ready, such as
 * importing or done, lets the user go on. Only a ready library gets as far as the import itself.
 */
const arcAction = (model: Model, advance: PrimaryAction): PrimaryAction => {
  const stage = model.browser?.arcImport
  if (stage === null || stage === undefined || stage._tag === "Scanning") return waitFor("Looking…")
  const selection = arcSelection(model)
  if (stage._tag !== "Ready" || selection === undefined) return advance
  // Bridges the time between asking and the state leaving `Ready`, so a second Enter doesn't ask
  // again.
  if (model.importing) return waitFor("Importing…")
  const label = arcImportLabel(selection, stage.library)
  // With nothing picked the label still says so, but the kind becomes a wait and Enter does
  // nothing.
  return { kind: nothingPicked(selection, stage.library) ? "Wait" : "Import", label }
}

const chromiumAction = (model: Model, advance: PrimaryAction): PrimaryAction => {
  const stage = model.browser?.chromiumImport
  if (stage === null || stage === undefined || stage._tag === "Scanning") return waitFor("Looking…")
  const choice = chromiumChoice(model)
  // Covers two cases: a stage other than ready, and a ready one with no profile to choose.
  if (choice === undefined) return advance
  if (model.chromiumImporting) return waitFor("Importing…")
  const label = chromiumImportLabel(choice.selection, choice.profile)
  return { kind: chromiumNothingPicked(choice.selection) ? "Wait" : "ImportChromium", label }
}

/** What the step's strong button, and Enter, do. */
export const primaryAction = (model: Model): PrimaryAction => {
  const { step, browser } = model
  // Worked out from the steps still to come, so on Theme it turns from "Continue" to "Start
  // Browsing" when the browser is already the default.
  const advance: PrimaryAction = {
    kind: "Advance",
    label: nextStep(model) === undefined ? "Start Browsing" : "Continue",
  }
  switch (step) {
    case "Welcome":
      return { kind: "Advance", label: "Get Started" }
    case "Arc":
      return arcAction(model, advance)
    case "Chromium":
      return chromiumAction(model, advance)
    case "Theme":
      return advance
    case "Default":
      // The flag may turn true while this step is open; the button then moves on instead of asking
      // again.
      if (browser?.defaultBrowser) return advance
      return {
        kind: "MakeDefault",
        label: browser?.defaultBrowserRoute === "Settings" ? "Choose Ferrune in Settings" : "Make Ferrune the Default",
      }
  }
}
