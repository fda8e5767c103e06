export interface MediaReport {
  readonly title: string
  readonly artist: string
  readonly album: string
  readonly artwork: string | null
  readonly playing: boolean
  readonly canPlay: boolean
  readonly canPause: boolean
  readonly canPrevious: boolean
  readonly canNext: boolean
}

/** What pages ask the main process, by subject, with what they say about it. Where there is nothing to say, it is `true`. */
export interface PageQuestions {
  /** The address of a window that the page may not open by itself. */
  readonly blocked: string
  readonly capturing: boolean
  /** Where the page's own window is to lie. */
  readonly card: { readonly [Side in "x" | "y" | "width" | "height"]?: number }
  readonly check: "camera" | "microphone" | "geolocation" | "display" | "notifications"
  readonly color: true
  /** Whether a driven page may put something on the clipboard. */
  readonly copy: true
  readonly endColor: true
  /** How a video is sent. */
  readonly float: string
  readonly floating: "show" | "playing" | "paused" | "ended"
  readonly forward: true
  /** So many steps through the tab's history. */
  readonly lead: number
  /** One that is watching is told of each move already. */
  readonly location: { readonly isWatching: boolean }
  readonly media: { readonly audio: boolean; readonly video: boolean }
  readonly mediaAction: true
  readonly mediaReport: MediaReport
  readonly notifications: true
  /** One that the application adds. */
  readonly own: { readonly subject: string; readonly request: string }
  readonly screen: { readonly audio: boolean; readonly offer: string }
  /** Answered once the page is in front. */
  readonly sight: true
  readonly step: true
  /** A sign-in by key or passkey came to nothing. */
  readonly turnedAway: true
}

/** One question under the number by which its answer is known. */
export type PageQuestion = {
  readonly [Subject in keyof PageQuestions]: {
    readonly id: string
    readonly subject: Subject
    readonly details: PageQuestions[Subject]
  }
}[keyof PageQuestions]

/** As the main process gets it. */
export type AskedQuestion = PageQuestion & {
  /** Whether the user has just acted in the frame that asks. The page has no say in it. */
  readonly isClicked: boolean
}
