import type { Appearance } from "../shared/host-events.ts"
import { emit, register } from "./registry.ts"

const dark = matchMedia("(prefers-color-scheme: dark)")
const reducedMotion = matchMedia("(prefers-reduced-motion: reduce)")

const read = (): Appearance => ({ isDark: dark.matches, isMotionReduced: reducedMotion.matches })

for (const query of [dark, reducedMotion]) query.addEventListener("change", () => emit("appearance.changed", read()))

export const functions = register({ "appearance.read": read })
