/** What a page's frame is told of its requests. The members aren't enumerable. */
export type RequestEvent = Event & {
  readonly frameId: number
  readonly parentFrameId: number
  readonly documentId?: string
  readonly parentDocumentId?: string
  readonly documentLifecycle: string
  readonly frameType: string
  /** Why it failed. */
  readonly error?: string
  readonly request: {
    readonly id: string
    readonly url: string
    /**
     * Written with hyphens, as in "main-frame"; typeOf makes "main_frame" of it, the form that
     * rules are compared with.
     */
    readonly type: string
    readonly method: string
    readonly headers?: Headers
  }
  /**
   * Missing before an answer has come, so readers go through it with "?.".
   */
  readonly response?: {
    readonly headers?: Headers
    readonly statusCode?: number
    readonly statusLine?: string
    readonly fromCache?: boolean
    readonly ip?: string
    readonly redirectURL?: string
    readonly auth?: {
      readonly isProxy: boolean
      readonly scheme?: string
      readonly realm?: string
      readonly challenger: { readonly host: string; readonly port: number }
    }
  }
  /**
   * This and the next two take effect only with an interceptor made with blocking set to true; the
   * one in watch-requests.ts isn't, and merely listens.
   */
  readonly redirect: (url: string) => void
  readonly setRequestHeaders: (headers: Headers) => void
  readonly setResponseHeaders: (headers: Headers) => void
}

/** In the words of extensions. */
export const typeOf = ({ type }: { readonly type: string }): string => type.replaceAll("-", "_")
