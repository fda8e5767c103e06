/*
 * Names the haptic patterns to choose from as a closed set.
 */
import { Schema } from "effect"

export const HapticPattern = Schema.Literals(["Alignment", "LevelChange", "Generic"])
export type HapticPattern = typeof HapticPattern.Type
