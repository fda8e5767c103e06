import type { HapticPattern } from "@ferrune/protocol"

const HAPTIC_STEPS = 20

const stepOf = (value: number): number => Math.round(Math.min(1, Math.max(0, value)) * HAPTIC_STEPS)

/** What a dial should make felt on its way from one value to the next. */
export const hapticStep = (previous: number, next: number): HapticPattern | null => {
  const step = stepOf(next)
  if (step === stepOf(previous)) return null
  return step === 0 || step === HAPTIC_STEPS ? "Alignment" : "LevelChange"
}
