/*
 * Runs the opening scene as a state machine: update takes the model and a message and returns the
 * next model with the commands to run. Browser states start and end the scene, and waits carry it
 * from phase to phase. To close, the scene only sends a request; the phase becomes Opening once a
 * browser state arrives without the Intro overlay, and when that last wait ends, the exit is
 * reported and the scene is Idle.
 */
import type { Command, Next } from "@ferrune/interface/runtime"
import { currentTheme } from "@ferrune/interface/theme"
import type { BrowserState, Scheme } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand, sendFinishedOverlayExit, wait } from "../../bridge/index.ts"
import { introBeats } from "./beats.ts"
import { WaitForWindow } from "./settled-window.ts"
import { FadeIntroSound, PlayIntroSound } from "./sound.ts"

/**
 * A first run goes from Starting through Covering and Building to Built, or to Onboarding and
 * Returning, then through Opening to Idle.
 */
export type IntroPhase =
  "Starting" | "Idle" | "Covering" | "Building" | "Built" | "Onboarding" | "Returning" | "Opening"

export type Model = {
  readonly phase: IntroPhase
  /** Started while the document was already there: the scene fades in over the browser. */
  readonly replay: boolean
  readonly onboarding: boolean
  readonly scheme: Scheme
}

export type Message =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "RequestedSkip" }
  | { readonly _tag: "CompletedWaitForWindow" }
  | { readonly _tag: "CompletedWaitForFirstBeat" }
  | { readonly _tag: "CompletedWaitForBuild" }
  | { readonly _tag: "CompletedWaitForReturn" }
  | { readonly _tag: "CompletedWaitForOpening" }
  | { readonly _tag: "FinishedOnboarding" }

type Step = Next<Model, Message>

export const initial: Model = { phase: "Starting", replay: false, onboarding: false, scheme: "Light" }

const RETURN_MS = 520
const OPENING_REST_MS = 50

const waitThen = <Tag extends Message["_tag"]>(name: string, millis: number, _tag: Tag) =>
  wait(`intro/${name}`)({ millis }, () => ({ _tag }))

const firstBeat = waitThen("WaitForFirstBeat", introBeats.dot * 1000, "CompletedWaitForFirstBeat")
const build = waitThen("WaitForBuild", introBeats.reveal * 1000, "CompletedWaitForBuild")
const comeBack = waitThen("WaitForReturn", RETURN_MS, "CompletedWaitForReturn")
const openUp = waitThen("WaitForOpening", introBeats.revealLength * 1000 + OPENING_REST_MS, "CompletedWaitForOpening")
const settle = WaitForWindow({}, () => ({ _tag: "CompletedWaitForWindow" }) as const)
const started = sendCommand({ _tag: "StartedIntro" })

const schemeOf = (state: BrowserState): Scheme => currentTheme(state).backdrop.scheme

const sceneOf = (state: BrowserState, replay: boolean): Omit<Model, "phase"> => ({
  replay,
  onboarding: state.overlay?._tag === "Intro" && state.overlay.onboarding,
  scheme: schemeOf(state),
})

/** Covers the window until it has settled, so that the scene itself never stutters. */
const cover = (state: BrowserState, replay: boolean): Step => [
  { ...sceneOf(state, replay), phase: "Covering" },
  [started, settle],
]

/**
 * With onboarding a replay is covered and waits for the window first; without it the scene builds
 * at once.
 */
const play = (state: BrowserState): Step => {
  const scene = sceneOf(state, true)
  return scene.onboarding ? cover(state, true) : [{ ...scene, phase: "Building" }, [build, firstBeat, started]]
}

const withCommands = ([model, commands = []]: Step, ...more: ReadonlyArray<Command<Message>>): Step => [
  model,
  [...commands, ...more],
]

const followShown = (model: Model, state: BrowserState): Step => {
  switch (model.phase) {
    case "Starting":
      return cover(state, false)
    case "Idle":
      return play(state)
    case "Opening":
      // The scene starts over before its exit has ended, so any sound left from the last play
      // fades while the new scene begins.
      return withCommands(play(state), FadeIntroSound({}))
    case "Onboarding":
      // Here the scheme follows the theme; the phases below keep the one they began with, and a
      // repeated state doesn't restart them.
      return [{ ...model, scheme: schemeOf(state) }]
    default:
      return [model]
  }
}

const followHidden = (model: Model): Step => {
  switch (model.phase) {
    case "Starting":
      // The first state has no intro to show, so there is no exit to wait for or report.
      return [{ ...model, phase: "Idle" }]
    case "Idle":
    case "Opening":
      return [model]
    case "Building":
      // Reached after a skip, or when the overlay goes away early; the sound is cut short here,
      // while from Built it rings to its end.
      return [{ ...model, phase: "Opening" }, [FadeIntroSound({}), openUp]]
    default:
      return [{ ...model, phase: "Opening" }, [openUp]]
  }
}

const onboard = (model: Model): Step => [{ ...model, phase: "Onboarding" }]

/** Each message belongs to one phase; a wait that was overtaken changes nothing. */
export const update = (model: Model, message: Message): Step => {
  const { phase, onboarding } = model
  switch (message._tag) {
    case "ChangedBrowserState":
      return message.state.overlay?._tag === "Intro" ? followShown(model, message.state) : followHidden(model)
    case "CompletedWaitForWindow":
      // The first beat and the build are timed from here, not from the start of the cover.
      return phase === "Covering" ? [{ ...model, phase: "Building" }, [build, firstBeat]] : [model]
    case "CompletedWaitForFirstBeat":
      return phase === "Building" ? [model, [PlayIntroSound({})]] : [model]
    case "CompletedWaitForBuild":
      // After a skip to Onboarding the build's wait may still end; this check keeps it from
      // starting the onboarding a second time.
      if (phase !== "Building") return [model]
      return onboarding ? onboard(model) : [{ ...model, phase: "Built" }, [sendCloseOverlay]]
    case "RequestedSkip":
      if (phase !== "Building") return [model]
      // Without onboarding the phase stays Building until the state without the overlay arrives,
      // which is how followHidden knows to fade the sound.
      return onboarding ? onboard(model) : [model, [sendCloseOverlay]]
    case "FinishedOnboarding":
      return phase === "Onboarding" ? [{ ...model, phase: "Returning" }, [comeBack]] : [model]
    case "CompletedWaitForReturn":
      return phase === "Returning" ? [model, [sendCloseOverlay]] : [model]
    case "CompletedWaitForOpening":
      return phase === "Opening" ? [{ ...model, phase: "Idle" }, [sendFinishedOverlayExit]] : [model]
    default:
      return message satisfies never
  }
}
