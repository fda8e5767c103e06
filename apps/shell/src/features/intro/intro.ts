import type { Overlay } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Feature } from "../../core/feature.ts"

interface IntroOptions {
  /** Nobody could end a scene that nobody sees. */
  readonly isSeen: boolean
  /** Whether this user has seen the browser before. */
  readonly isKnown: Effect.Effect<boolean>
  readonly remember: Effect.Effect<unknown>
  readonly overlay: () => Overlay | null
  readonly openOverlay: (overlay: Overlay) => void
  /** Has an overlay there from the window's first picture on. */
  readonly startWith: (overlay: Overlay) => void
  readonly showWindow: () => void
  readonly focusOverlay: () => void
  /** Looks for what the first steps could bring over. */
  readonly findImports: () => void
}

/** The opening scene, which leads a new user through the first steps. It comes by itself only once. */
export const makeIntro = Effect.fn("makeIntro")(function* (options: IntroOptions) {
  const { overlay, openOverlay, startWith, showWindow, focusOverlay, findImports } = options

  if (options.isSeen && !(yield* options.isKnown)) {
    // Whatever ends the browser in the middle of it, the next start is an ordinary one.
    yield* options.remember
    startWith({ _tag: "Intro", onboarding: true })
  }

  const waiting: Array<() => void> = []

  return {
    /** Does at once, or after the scene, what would cover it. */
    whenOver: (work: () => void) => {
      if (overlay()?._tag === "Intro") waiting.push(work)
      else work()
    },
    overlayLeft: () => {
      for (const work of waiting.splice(0)) work()
    },
    commands: {
      StartedIntro: () => {
        showWindow()
        const shown = overlay()
        if (shown?._tag !== "Intro") return
        focusOverlay()
        if (shown.onboarding) findImports()
      },
    },
    actions: {
      PlayIntro: () => openOverlay({ _tag: "Intro", onboarding: false }),
      ShowOnboarding: () => openOverlay({ _tag: "Intro", onboarding: true }),
    },
  } satisfies Feature & Record<string, unknown>
})
