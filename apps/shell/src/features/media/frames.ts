import type { Frame, Page } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Effect } from "effect"
import { MEDIA_SCRIPT } from "./document-scripts.ts"
import type { MediaAnswer } from "./shared/media-answer.ts"

type Frames = Pick<Page, "frames">

/** For how long a page that hangs, or a video that never begins, is waited for. */
const SCRIPT_DEADLINE = "5 seconds"
const ANSWERS: ReadonlySet<unknown> = new Set<MediaAnswer>(["Entered", "Exited", "Paused", "Played"])

const isAnswer = (value: unknown): value is MediaAnswer => ANSWERS.has(value)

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
  inFirstFrame(page, callOf(MEDIA_SCRIPT, "leavePictureInPicture"))

export const togglePictureInPicture = Effect.fn("togglePictureInPicture")(function* (page: Frames) {
  // First in every frame: another frame than the main one may hold the floating video.
  const left = yield* exitPictureInPicture(page)
  return left === "None" ? yield* inFirstFrame(page, callOf(MEDIA_SCRIPT, "enterPictureInPicture", false)) : left
})

export const autoPictureInPicture = (page: Frames & Pick<Page, "isAudible">): Effect.Effect<MediaAnswer> =>
  Effect.suspend(() =>
    page.isAudible() ? inFirstFrame(page, callOf(MEDIA_SCRIPT, "enterPictureInPicture", true)) : Effect.succeed("None"),
  )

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
