/*
 * Links a frame's script with the host document that shows its video. Questions from the script go
 * through answer to the host, and the host's actions go back to the script as play, pause or
 * ended. A new "float" question displaces the video before it, and other questions are granted
 * only to the frame that holds the place.
 */
import type { HostDocument } from "../../host/host-document.ts"
import type { FloatingAction } from "../../shared/host-events.ts"
import type { PageQuestion } from "../../shared/page-questions.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"

type VideoQuestion = Extract<PageQuestion, { readonly subject: "float" | "floating" }>

interface Floating {
  readonly host: HostDocument
  readonly frame: PageFrame
  readonly tell: (news: "play" | "pause" | "ended") => void
  readonly stops: ReadonlyArray<() => void>
}

/** The one video that floats above all windows, between its page and the window's document that shows it. */
export class FloatingVideo {
  #floating: Floating | undefined

  /** Answers what a frame's script asks about its video. */
  async answer(page: NativePage, frame: PageFrame, { subject, details }: VideoQuestion): Promise<string> {
    if (subject === "float" && page.frame) this.#begin(page, page.frame, frame)
    const floating = this.#floating
    if (floating?.frame !== frame) return "denied"
    try {
      if (subject === "float") return await floating.host.call("floating.receive", { offer: details })
      if (details === "show") await floating.host.call("floating.show")
      else if (details === "ended") this.#end()
      else await floating.host.call("floating.play", { isPlaying: details === "playing" })
      return "granted"
    } catch {
      // The page hears of it as a refusal.
      if (this.#floating === floating) this.#end()
      return "denied"
    }
  }

  #begin(page: NativePage, { host, tree, session }: ControlledFrame, frame: PageFrame): void {
    this.#end()
    const tell: Floating["tell"] = (answer) => tree.send(frame, "answer", { id: "floatingVideo", answer })
    // Each start makes its own tell, which marks it: a late call from an earlier video finds
    // another tell and does nothing.
    const end = () => this.#floating?.tell === tell && this.#end()
    const act = (action: FloatingAction) => {
      if (action === "play" || action === "pause") return tell(action)
      if (action === "closed") tell("pause")
      end()
      if (action === "left") page.activity.emit("backToTab", undefined)
    }
    // Navigation of the main frame also ends a video in a child frame.
    const stops = [
      host.on("floating.action", act),
      tree.on("navigated", ({ frame: navigated }) => (navigated === frame || navigated === tree.main) && end()),
      tree.on("removed", (removed) => removed === frame && end()),
      page.on("event", ({ _tag }) => _tag === "RendererGone" && end()),
    ]
    // Unlike the listeners in stops, this cannot be taken back, so it relies on the check in end.
    void session.closed.then(end)
    this.#floating = { host, frame, tell, stops }
  }

  #end(): void {
    if (this.#floating === undefined) return
    const { host, tell, stops } = this.#floating
    // Cleared before anything is told, so that a call coming back in here returns at once.
    this.#floating = undefined
    for (const stop of stops) stop()
    tell("ended")
    host.tell("floating.end")
  }
}
