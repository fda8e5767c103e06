export { accentColor } from "./accent-color.ts"
export { backdropColors, backdropGradient, grainOpacity } from "./backdrop-colors.ts"
export { relativeLuminance } from "./color-rules.ts"
export { intensityWave } from "./intensity-wave.ts"
export { barColors, tintScheme, tintVariables } from "./page-colors.ts"
export {
  addedThemeColor,
  nearestHandle,
  type PadPoint,
  padPoint,
  placeThemeColor,
  type Roll,
  rolledColors,
} from "./theme-pad.ts"
export { currentTheme, defaultThemeVariables, type StyleRecord, themeVariables } from "./theme-variables.ts"
export { veilAlpha, windowOpacityOf } from "./window-veil.ts"
