/*
 * Draws hidden step scenes by laying partial overrides over the given model and browser state and
 * passing them through the same `stepContents` as the live steps. Import stages come from the
 * samples, while theme previews and swatches use the browser's own themes. Nothing here can act:
 * the container is inert and `send` is empty.
 */
import { currentTheme } from "@ferrune/interface/theme"
import { type Backdrop, type BrowserState, backdropOf } from "@ferrune/protocol"
import { ARC_DONE, ARC_IMPORTING, ARC_READY, CHROMIUM_DONE, CHROMIUM_IMPORTING, CHROMIUM_READY } from "./samples.ts"
import { stepContents, stepDots } from "./step.tsx"
import type { Model } from "./steps.ts"
import { swatchStyle, windowPreview } from "./theme-step.tsx"

/**
 * Whatever a scene leaves out is taken from the given model and browser state.
 */
type Scene = { readonly model?: Partial<Model>; readonly state?: Partial<BrowserState> }

/**
 * These three start out on, so a scene where nothing is picked has to turn them off.
 */
const WITHOUT_PARTS = { arcTabs: false, arcSignIns: false, arcExtensions: false }

/**
 * The first two scenes name no step and so draw Welcome: with an empty `send` and no Enter
 * subscription, a rehearsing model stays on its initial step.
 */
const SCENES: ReadonlyArray<Scene> = [
  {},
  { model: { shareUsage: false } },
  { model: { step: "Arc" }, state: { arcImport: { _tag: "Scanning" } } },
  { model: { step: "Arc" }, state: { arcImport: ARC_READY } },
  { model: { step: "Arc", ...WITHOUT_PARTS }, state: { arcImport: ARC_READY } },
  { model: { step: "Arc" }, state: { arcImport: ARC_IMPORTING } },
  { model: { step: "Arc" }, state: { arcImport: ARC_DONE } },
  { model: { step: "Chromium" }, state: { chromiumImport: CHROMIUM_READY } },
  { model: { step: "Chromium" }, state: { chromiumImport: CHROMIUM_IMPORTING } },
  { model: { step: "Chromium" }, state: { chromiumImport: CHROMIUM_DONE } },
  { model: { step: "Theme" } },
]

/** One backdrop of each kind that is painted differently. */
const distinctLooks = ({ themes, appearance }: BrowserState): ReadonlyArray<Backdrop> => {
  // Keyed by the number of colours and whether there is grain, so two themes with 2 colours and no
  // grain share the key `2 false`. The later one replaces the earlier.
  const looks = new Map<string, Backdrop>()
  for (const theme of themes) {
    const backdrop = backdropOf(theme, appearance)
    looks.set(`${backdrop.colors.length} ${backdrop.grain > 0}`, backdrop)
  }
  return [...looks.values()]
}

/** Every step in every state, as good as invisibly, so that none has to be laid out and painted for the first time later. */
export const rehearsal = (model: Model, browser: BrowserState) => (
  <div class="onboarding-rehearsal" aria-hidden="true" inert>
    {SCENES.map((scene, at) => {
      // Handed over both as `shown` and as the model's `browser`, because the step views read the
      // first and `primaryAction` the second. With different states a scene's button wouldn't
      // match its contents.
      const shown = { ...browser, ...scene.state }
      return (
        <div key={at} class="onboarding-step">
          {stepContents({
            model: { ...model, ...scene.model, browser: shown },
            shown,
            send: () => {},
            titleId: undefined,
          })}
        </div>
      )
    })}
    {distinctLooks(browser).map((look, at) => (
      <div key={at}>
        {windowPreview(look)}
        <span class="look-rehearsal" style={swatchStyle(currentTheme(browser).backdrop)} />
        <span class="look-rehearsal" style={swatchStyle(look)} />
      </div>
    ))}
    {stepDots({ ...model, browser })}
  </div>
)
