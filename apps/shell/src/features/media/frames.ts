import type { Frame, Page } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { type Duration, Effect } from "effect"
import { MEDIA_SCRIPT } from "./document-scripts.ts"
import type { MediaAnswer } from "./shared/media-answer.ts"

type Frames = Pick<Page, "frames">

/** For how long a page that hangs, or a video that never begins, is waited for. */
const SCRIPT_DEADLINE = "5 seconds"
/** A video that floats late floats all the same, and lands only if that is known. */
const FLOAT_DEADLINE = "2 minutes"
const ANSWERS: ReadonlySet<unknown> = new Set<MediaAnswer>(["Entered", "Exited", "Paused", "Played"])

const isAnswer = (value: unknown): value is MediaAnswer => ANSWERS.has(value)

const runIn = (frame: Frame, code: string, deadline: Duration.Input = SCRIPT_DEADLINE): Effect.Effect<MediaAnswer> =>
  frame.run(code, true).pipe(
    Effect.timeout(deadline),
    Effect.map((answer) => (isAnswer(answer) ? answer : "None")),
    Effect.catch(() => Effect.succeed("None" as const)),
  )

/** Asks one frame after the other, the main frame first, until one has something to do. */
const inFirstFrame = Effect.fnUntraced(function* (page: Frames, code: string, deadline?: Duration.Input) {
  for (const frame of page.frames()) {
    const answer = yield* runIn(frame, code, deadline)
    if (answer !== "None") return answer
  }
  return "None"
})

const inEveryFrame = (page: Frames, code: string) =>
  Effect.forEach(page.frames(), (frame) => runIn(frame, code), { concurrency: "unbounded" }).pipe(
    Effect.map((answers) => answers.some((answer) => answer !== "None")),
  )

export const exitPictureInPicture = (page: Frames): Effect.Effect<MediaAnswer> =>
  inFirstFrame(page, callOf(MEDIA_SCRIPT, "leavePictureInPicture"))

const enterPictureInPicture = (page: Frames, automatically: boolean): Effect.Effect<MediaAnswer> =>
  inFirstFrame(page, callOf(MEDIA_SCRIPT, "enterPictureInPicture", automatically), FLOAT_DEADLINE)

export const togglePictureInPicture = Effect.fn("togglePictureInPicture")(function* (page: Frames) {
  // First in every frame: another frame than the main one may hold the floating video.
  const left = yield* exitPictureInPicture(page)
  return left === "None" ? yield* enterPictureInPicture(page, false) : left
})

export const autoPictureInPicture = (page: Frames & Pick<Page, "isAudible">): Effect.Effect<MediaAnswer> =>
  Effect.suspend(() => (page.isAudible() ? enterPictureInPicture(page, true) : Effect.succeed("None")))

export const exitPageFullScreen = (page: Frames): Effect.Effect<MediaAnswer> =>
  inFirstFrame(page, callOf(MEDIA_SCRIPT, "leaveFullScreen"))

/** Whether anything was playing with sound. */
export const pauseMedia = (page: Frames): Effect.Effect<boolean> =>
  inEveryFrame(page, callOf(MEDIA_SCRIPT, "pauseAudible"))

/** Plays what `pauseMedia` paused; with `guess`, else the largest of what was begun. */
export const playMedia = Effect.fn("playMedia")(function* (page: Frames, guess: boolean) {
  const played = yield* inEveryFrame(page, callOf(MEDIA_SCRIPT, "playPaused"))
  if (!played && guess) yield* inFirstFrame(page, callOf(MEDIA_SCRIPT, "playStarted"))
})
