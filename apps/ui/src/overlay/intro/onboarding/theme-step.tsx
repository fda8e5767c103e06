/*
 * Draws the theme step: a small window in the current theme above a row of swatches, one for each
 * theme but the private one. A click only sends a message, which `update` passes on as a command.
 * The preview, the name and the pressed swatch change when the next browser state arrives, so no
 * chosen theme is kept in the model.
 */
import { backdropGradient, currentTheme, grainOpacity, themeVariables } from "@ferrune/interface/theme"
import { type Backdrop, backdropOf, withoutPrivateTheme } from "@ferrune/protocol"
import { StepFooter, StepHeading, type StepProps } from "./pieces.tsx"

/** The window in small, in a theme's colours. */
export const windowPreview = (backdrop: Backdrop) => (
  <div class="window-preview theme" style={themeVariables(backdrop)} aria-hidden="true">
    <div class="preview-sidebar">
      <span class="preview-buttons" />
      <span class="preview-address" />
      <span class="preview-favorites">
        <span />
        <span />
        <span />
      </span>
      <span class="preview-row" />
      <span class="preview-row selected" />
      <span class="preview-row short" />
    </div>
    <div class="preview-page">
      <span class="preview-title" />
      <span />
      <span class="short" />
    </div>
  </div>
)

/**
 * Grain goes into a CSS variable as text with three decimals, so 0.12345 becomes `0.123`.
 */
export const swatchStyle = (backdrop: Backdrop) => ({
  background: backdropGradient(backdrop),
  "--grain": grainOpacity(backdrop.grain).toFixed(3),
})

/**
 * A swatch is pressed when its id equals `themeId`; if that names a theme left out of the row,
 * none is. Each is coloured for the current appearance, as the preview is.
 */
export const ThemeStep = ({ model, shown, send, titleId }: StepProps) => {
  const { theme, backdrop } = currentTheme(shown)
  return (
    <>
      <StepHeading
        titleId={titleId}
        title="Make it yours"
        detail="The colour around your pages. Change it whenever you like."
      />
      {windowPreview(backdrop)}
      <p class="theme-name" aria-live="polite">
        {theme.name}
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own */}
      <div class="theme-swatches" role="group" aria-label="Themes">
        {withoutPrivateTheme(shown.themes).map((one) => (
          <button
            key={one.id}
            type="button"
            class="grained"
            title={one.name}
            aria-label={one.name}
            aria-pressed={one.id === shown.themeId}
            style={swatchStyle(backdropOf(one, shown.appearance))}
            onClick={() => send({ _tag: "ClickedTheme", id: one.id })}
          />
        ))}
      </div>
      <StepFooter model={model} send={send} />
    </>
  )
}
