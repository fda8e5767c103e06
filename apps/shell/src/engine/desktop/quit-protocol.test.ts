import { type Application, Attempt, Emitter } from "@ferrune/platform"
import { Effect } from "effect"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { makeQuitProtocol } from "./quit-protocol.ts"

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout"] }))
afterEach(() => void vi.useRealTimers())

/** An application that ends when no listener cancels it. */
class FakeApplication extends Emitter<{ beforeQuit: Attempt; willQuit: Attempt }> {
  readonly told: Array<string> = []

  quit = () => {
    for (const step of ["beforeQuit", "willQuit"] as const) {
      const attempt = new Attempt()
      this.emit(step, attempt)
      if (attempt.isCancelled) return void this.told.push(`kept by ${step}`)
    }
    this.told.push("ended")
  }
}

const start = () => {
  const application = new FakeApplication()
  return { application, desktop: makeQuitProtocol(application as unknown as Application, () => {}) }
}

test("the first guard that refuses keeps the application, and listeners hear of every attempt", () => {
  const { application, desktop } = start()
  const asked: Array<string> = []
  let refuses = true
  desktop.guardQuit(() => asked.push("first") > 0 && !refuses)
  desktop.guardQuit(() => asked.push("second") > 0)
  desktop.beforeQuit(() => application.told.push("saved"))
  desktop.quit()
  refuses = false
  desktop.quit()
  expect(asked).toEqual(["first", "first", "second"])
  expect(application.told).toEqual(["saved", "kept by beforeQuit", "saved", "ended"])
})

test("the end waits once for all that holds it, but not for what never finishes", async () => {
  const { application, desktop } = start()
  let runs = 0
  desktop.holdQuit(Effect.sync(() => runs++))
  desktop.holdQuit(Effect.uninterruptible(Effect.never))
  desktop.quit()
  await vi.advanceTimersByTimeAsync(1_900)
  expect(application.told).toEqual(["kept by willQuit"])
  await vi.advanceTimersByTimeAsync(200)
  expect([application.told, runs]).toEqual([["kept by willQuit", "ended"], 1])
})
