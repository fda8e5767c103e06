/*
 * Lays the opening scene over the window and, on a start with onboarding, the first steps on top
 * of it. Browser states, keys, presses and the end of the steps all become messages, and `update`
 * answers them by moving the phase. The view only reads that phase and derives from it the class
 * names, the state of the paper and what stands in front. The animations take their times from the
 * shared beats, handed down as style properties.
 */
import { component, onDocument, type Send, WithMounts } from "@ferrune/interface/runtime"
import { browserStates } from "../../bridge/index.ts"
import { introBeats } from "./beats.ts"
import { introMark, introWordmark } from "./mark.tsx"
import { Onboarding } from "./onboarding/index.ts"
import type { PaperBloom } from "./paper/bloom.ts"
import { DrawIntroPaper } from "./paper/intro-paper.ts"
import { initial, type Message, type Model, update } from "./update.ts"

const seconds = (value: number) => `${value}s`

/** What times every animation of the scene. */
const BEATS = {
  "--beat-dot": seconds(introBeats.dot),
  "--beat-eye": seconds(introBeats.eye),
  "--beat-ear": seconds(introBeats.ear),
  "--beat-bloom": seconds(introBeats.bloom),
  "--beat-wordmark": seconds(introBeats.wordmark),
  "--intro-opening": seconds(introBeats.revealLength),
}

/**
 * Without onboarding even "Opening" isn't settled, so the paper stays "Blooming" and isn't
 * suddenly filled when the scene is skipped halfway.
 */
const isSettled = ({ onboarding, phase }: Model): boolean =>
  onboarding && (phase === "Onboarding" || phase === "Returning" || phase === "Opening")

const bloomOf = (model: Model): PaperBloom => {
  // Has to come first: "Covering" isn't settled either and would otherwise count as "Blooming".
  if (model.phase === "Covering") return "Hidden"
  return isSettled(model) ? "Full" : "Blooming"
}

const classOf = (model: Model): string =>
  [
    "intro",
    model.scheme === "Dark" && "dark",
    model.replay && "replay",
    isSettled(model) && "settled",
    model.phase === "Onboarding" && "onboarding",
    model.phase === "Returning" && "returning",
    model.phase === "Opening" && "opening",
  ]
    .filter(Boolean)
    .join(" ")

/** Draws all of the scene once, as good as invisibly, so that nothing has to be made ready while it plays. */
const rehearsal = () => (
  <div class="intro-rehearsal" aria-hidden="true">
    {introMark()}
    {introWordmark()}
    <span class="opening-rehearsal" />
  </div>
)

const scene = (model: Model, send: Send<Message>) => (
  <>
    {introMark()}
    {introWordmark()}
    {model.phase === "Onboarding" || model.phase === "Returning" ? (
      <Onboarding rehearsing={false} onReport={() => send({ _tag: "FinishedOnboarding" })} />
    ) : null}
  </>
)

const view = (model: Model, send: Send<Message>) => {
  const { phase, scheme, onboarding } = model
  if (phase === "Starting" || phase === "Idle") return null
  // Assistive technology treats what is inside an `img` as mere picture, so the role has to go
  // while the steps are there to be used.
  const isPicture = phase !== "Onboarding" && phase !== "Returning"
  const described = isPicture ? ({ role: "img", "aria-label": "Ferrune" } as const) : {}
  return (
    <div {...described} class={classOf(model)} style={BEATS} onPointerDown={() => send({ _tag: "RequestedSkip" })}>
      <WithMounts mounts={[DrawIntroPaper({ scheme, bloom: bloomOf(model) })]}>
        <canvas class="intro-paper" />
      </WithMounts>
      {phase !== "Covering" ? (
        scene(model, send)
      ) : (
        <>
          {onboarding ? <Onboarding rehearsing /> : null}
          {rehearsal()}
        </>
      )}
    </div>
  )
}

const states = browserStates((state): Message => ({ _tag: "ChangedBrowserState", state }))
const skips = onDocument("keydown", (): Message => ({ _tag: "RequestedSkip" }))

/** The opening scene, over the whole window, and the first steps that it may carry. */
export const Intro = component<{}, Model, Message>({
  name: "Intro",
  init: () => [initial],
  update,
  // Keys are heard only while the scene builds up, so typing in the steps isn't taken for a skip.
  // The press handler in the view has no such limit, and there `update` has to ignore a skip that
  // comes at the wrong time.
  subscriptions: ({ phase }) => (phase === "Building" ? [states, skips] : [states]),
  view,
})
