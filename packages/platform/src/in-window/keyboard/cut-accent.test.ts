/*
 * Checks that a kept dead key joins the next letter, with a made-up keyboard layout in place of
 * the browser's.
 */
import { expect, test, vi } from "vitest"
import { completed, keepAccent } from "./cut-accent.ts"

test("an accent goes on the next letter, unless that has it already or takes none", async () => {
  const layout = new Map([
    ["BracketLeft", "^"],
    ["Equal", "'"],
  ])
  vi.stubGlobal("navigator", { keyboard: { getLayoutMap: async () => layout } })
  const after = async (code: string, text: string, shift = false) => {
    await keepAccent({ key: "Dead", code, shift } as Parameters<typeof keepAccent>[0])
    // The first letter uses the accent up, whether it fits or not: "ee" after "^" becomes "êe",
    // not "êê".
    return [...text].map(completed).join("")
  }
  expect([await after("BracketLeft", "ee"), await after("Equal", "Ee")]).toEqual(["êe", "Ée"])
  expect([await after("BracketLeft", "ê"), await after("Equal", "t")]).toEqual(["ê", "t"])
  // Which accent the key has with Shift, Chromium doesn't tell.
  expect(await after("BracketLeft", "e", true)).toBe("e")
})
