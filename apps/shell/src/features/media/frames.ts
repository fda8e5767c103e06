import type { Frame, Page } from "@ferrune/engine"
import { Effect } from "effect"
import { MEDIA_SCRIPT } from "./document-scripts.ts"
import type * as PageMedia from "./page-media.ts"
import type { MediaAnswer } from "./page-media.ts"

type Frames = Pick<Page, "frames">

/** A page that hangs, or a video that never begins, holds nobody up. */
const SCRIPT_DEADLINE = "5 seconds"
const ANSWERS: ReadonlySet<unknown> = new Set<MediaAnswer>(["Entered", "Exited", "Paused", "Played"])

const isAnswer = (value: unknown): value is MediaAnswer => ANSWERS.has(value)

const callOf = <Name extends keyof typeof PageMedia>(name: Name, ...values: Parameters<(typeof PageMedia)[Name]>) =>
  `(${MEDIA_SCRIPT}).${name}(${values.join()})`

const runIn = (frame: Frame, code: string): Effect.Effect<MediaAnswer> =>
  frame.run(code, true).pipe(
    Effect.timeout(SCRIPT_DEADLINE),
    Effect.map((answer) => (isAnswer(answer) ? answer : "None")),
    Effect.catch(() => Effect.succeed("None" as const)),
  )

/** Asks one frame after the other, the main frame first, until one has something to do. */
const inFirstFrame = Effect.fnUntraced(function* (page: Frames, code: string) {
  for (const frame of page.frames()) {
    const answer = yield* runIn(frame, code)
    if (answer !== "None") return answer
  }
  return "None"
})

const inEveryFrame = (page: Frames, code: string) =>
  Effect.forEach(page.frames(), (frame) => runIn(frame, code), { concurrency: "unbounded" }).pipe(
    Effect.map((answers) => answers.some((answer) => answer !== "None")),
  )

export const exitPictureInPicture = (page: Frames): Effect.Effect<MediaAnswer> =>
  inFirstFrame(page, callOf("leavePictureInPicture"))

export const togglePictureInPicture = Effect.fn("togglePictureInPicture")(function* (page: Frames) {
  // First in every frame: another frame than the main one may hold the floating video.
  const left = yield* exitPictureInPicture(page)
  return left === "None" ? yield* inFirstFrame(page, callOf("enterPictureInPicture", false)) : left
})

export const autoPictureInPicture = (page: Frames & Pick<Page, "isAudible">): Effect.Effect<MediaAnswer> =>
  Effect.suspend(() =>
    page.isAudible() ? inFirstFrame(page, callOf("enterPictureInPicture", true)) : Effect.succeed("None"),
  )

export const exitPageFullScreen = (page: Frames): Effect.Effect<MediaAnswer> =>
  inFirstFrame(page, callOf("leaveFullScreen"))

/** Whether anything was playing with sound. */
export const pauseMedia = (page: Frames): Effect.Effect<boolean> => inEveryFrame(page, callOf("pauseAudible"))

/** Plays what `pauseMedia` paused; with `guess`, else the largest of what was begun. */
export const playMedia = Effect.fn("playMedia")(function* (page: Frames, guess: boolean) {
  const played = yield* inEveryFrame(page, callOf("playPaused"))
  if (!played && guess) yield* inFirstFrame(page, callOf("playStarted"))
})
