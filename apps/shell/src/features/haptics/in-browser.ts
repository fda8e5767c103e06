/*
 * Prepares the haptics with the helper program beside this module.
 */
import { join } from "node:path"
import { makeHaptics } from "./haptics.ts"

export const haptics = makeHaptics(process.platform, join(import.meta.dirname, "haptics"))
