import type { Overlay } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeIntro } from "./intro.ts"

const meet = async (isKnown: boolean) => {
  const log: Array<string> = []
  let overlay: Overlay | null = null
  const note = (what: string) => () => void log.push(what)
  const open = (next: Overlay) => {
    overlay = next
  }
  const intro = await makeIntro({
    isSeen: true,
    isKnown: Effect.succeed(isKnown),
    remember: Effect.sync(() => log.push(`remember before ${overlay}`)),
    overlay: () => overlay,
    openOverlay: open,
    startWith: open,
    showWindow: note("window"),
    focusOverlay: note("focus"),
    findImports: note("scan"),
  }).pipe(Effect.runPromise)
  return { intro, log, overlay: () => overlay }
}

test("a new user is met with the first steps, and remembered before they begin", async () => {
  const { intro, log, overlay } = await meet(false)
  expect(overlay()).toEqual({ _tag: "Intro", onboarding: true })
  intro.whenOver(() => log.push("link"))
  intro.commands.StartedIntro()
  const steps = ["remember before null", "window", "focus", "scan"]
  expect(log).toEqual(steps)
  intro.overlayLeft()
  expect(log).toEqual([...steps, "link"])
})

test("a known user sees the scene only when asking for it, and then nothing is looked for", async () => {
  const { intro, log, overlay } = await meet(true)
  expect(overlay()).toBeNull()
  intro.actions.PlayIntro()
  intro.commands.StartedIntro()
  expect([overlay(), log]).toEqual([{ _tag: "Intro", onboarding: false }, ["window", "focus"]])
})
