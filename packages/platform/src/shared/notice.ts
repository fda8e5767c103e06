/** A notification as a site describes it. */
export interface Notice {
  readonly id: string
  readonly title: string
  readonly options: NotificationOptions & { readonly actions?: ReadonlyArray<{ action: string; title: string }> }
  /** Of the service worker that hears what becomes of it; without one its own object does. */
  readonly scope?: string
}

/** What a site's documents and workers say to the page that speaks for them. */
export type Wish =
  | { readonly wish: "hello" }
  | { readonly wish: "show"; readonly notice: Notice }
  | { readonly wish: "close"; readonly id: string }
  | { readonly wish: "list"; readonly id: string; readonly scope: string }
  /** After a click on a notification: a new page, or the one that says this. */
  | { readonly wish: "open"; readonly url: string }
  | { readonly wish: "forward" }

export type Outcome = "show" | "click" | "close"

/** What they hear back. */
export type News =
  | { readonly news: "permission"; readonly isGranted: boolean }
  | { readonly news: Outcome; readonly notice: Notice; readonly action: string }
  | { readonly news: "list"; readonly id: string; readonly notices: ReadonlyArray<Notice> }
