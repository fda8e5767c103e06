/*
 * Checks the pure rules behind formulas: opening windows, their label, the sharing out of a price
 * and the message about missing steps. No till is needed, since each function gets all it works on
 * as arguments.
 */
import { expect, test } from "vitest"
import type { Formula, FormulaWindow } from "../../records/catalogue.ts"
import { missingStepMessage, splitFormulaPrice } from "./formula-price.ts"
import { isWithinWindow, parisClock, windowLabel } from "./opening-hours.ts"

/**
 * Day 5 is Friday, so this window runs from Friday 22:00 until Saturday 02:00.
 */
const night: FormulaWindow = { start: "22:00", end: "02:00", days: [5] }
const lunch: FormulaWindow = { start: "11:30", end: "14:00" }

// Each moment carries its offset, so the machine's time zone doesn't matter. 4 July 2026 is a
// Saturday: at 01:30 it still counts as Friday's night, at 22:30 it doesn't. In the last row 23:30
// UTC is already 01:30 on 1 July in Paris.
test.each<[string, FormulaWindow, string, boolean]>([
  ["Friday's night goes on after midnight", night, "2026-07-04T01:30+02:00", true],
  ["Saturday has no night of its own", night, "2026-07-04T22:30+02:00", false],
  ["neither has Friday's morning", night, "2026-07-03T01:30+02:00", false],
  ["opening minute", lunch, "2026-07-01T11:30+02:00", true],
  ["closing minute", lunch, "2026-07-01T14:00+02:00", false],
  ["equal ends are the whole day", { start: "10:00", end: "10:00", days: [6, 7] }, "2026-07-05T03:00+02:00", true],
  ["unreadable hours are none", { start: "midi" }, "2026-07-01T03:00+02:00", true],
  ["after the last day", { to: "2026-06-30" }, "2026-07-01T00:10+02:00", false],
  ["a date is that of Paris", { from: "2026-07-01" }, "2026-06-30T23:30Z", true],
])("%s", (_, window, moment, open) => {
  expect(isWithinWindow(window, parisClock(new Date(moment)))).toBe(open)
})

test("hours are told in French", () => {
  expect(windowLabel({ days: [1, 2], start: "11:30", end: "14:00" })).toBe("lun, mar 11 h 30 à 14 h 00")
})

// In the first row the weights add up to 1450; rounding down gives 400, 311 and 578, and the
// missing cent goes to the second, which lost the largest fraction. Without prices all weigh the
// same and a tie favours the first. A negative price weighs nothing.
test.each([
  [1290, [450, 350, 650], [400, 312, 578]],
  [100, [0, 0, 0], [34, 33, 33]],
  [1000, [-5, 500], [0, 1000]],
])("%d cents over %j", (total, prices, shares) => {
  expect(splitFormulaPrice(total, prices)).toEqual(shares)
})

const steps = [
  { id: "main", name: "Plat", min: 1 },
  { id: "sweet", name: "Dessert" },
  { id: "cup", name: "Café" },
]
const formula = (more: Partial<Formula>): Formula => ({ id: "f", name: "Midi", price: 12, steps, ...more })

test.each<[Partial<Formula>, Record<string, Array<string>>, string]>([
  [{}, {}, "Choisissez : Plat"],
  [{ steps: steps.slice(1) }, {}, "Choisissez au moins 1 étape"],
  [{ pickMin: 2, pickMax: 2 }, { main: ["a"] }, "Choisissez 2 étapes"],
  [{ pickMax: 2 }, { main: ["a"], sweet: ["b"], cup: ["c"] }, "Cette formule compte 2 étapes : retirez un choix"],
  [{}, { main: ["a"] }, ""],
])("what is missing of %j with %j", (more, picks, message) => {
  expect(missingStepMessage(formula(more), picks)).toBe(message)
})
