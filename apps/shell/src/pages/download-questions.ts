/*
 * Words the two warnings about risky downloads and turns the user's answer into a yes or no. The
 * first button is the one that consents; the box that is built and the check in `ask` have to
 * agree on that.
 */
import { Desktop, type HostWindow, type MessageBox } from "@ferrune/engine"
import { Effect } from "effect"

type Asked = { readonly name: string; readonly url: string }

const RUNS_PROGRAMS = "This kind of file can run programs on your computer."

const hostOf = (url: string) => URL.parse(url)?.host || "a page"

const keepBox = ({ name, url }: Asked): MessageBox => ({
  kind: "Warning",
  message: `Keep “${name}”?`,
  detail: `${RUNS_PROGRAMS} Keep it only if you trust ${hostOf(url)}.`,
  buttons: ["Keep", "Discard"],
  defaultButton: 1,
  cancelButton: 1,
})

const openBox = ({ name, url }: Asked): MessageBox => ({
  kind: "Warning",
  message: `Open “${name}”?`,
  detail: url === "" ? RUNS_PROGRAMS : `${RUNS_PROGRAMS} It came from ${hostOf(url)}.`,
  buttons: ["Open", "Cancel"],
  defaultButton: 1,
  cancelButton: 1,
})

/** What is asked before a file that can run programs is kept, and before it is opened. */
export const makeDownloadQuestions = Effect.fnUntraced(function* (window: HostWindow) {
  const desktop = yield* Desktop
  // A box that fails, even by throwing at the call, is logged and counts as no, so these effects
  // don't fail for their callers.
  const ask = (box: MessageBox) =>
    Effect.suspend(() => desktop.ask(window, box)).pipe(
      Effect.map((button) => button === 0),
      Effect.catchCause((cause) => Effect.as(Effect.logWarning("Could not ask about a download", cause), false)),
    )
  return {
    mayKeep: (download: Asked) => ask(keepBox(download)),
    mayOpen: (download: Asked) => ask(openBox(download)),
  }
})

export type DownloadQuestions = Effect.Success<ReturnType<typeof makeDownloadQuestions>>
