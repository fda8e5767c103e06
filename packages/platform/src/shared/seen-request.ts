/** Whom the main process wants to tell of which requests. */
export interface RequestListener {
  readonly extension: string
  /** As Chromium names it here, such as "beforerequest". */
  readonly event: string
  /** Sources of regular expressions. */
  readonly urls: ReadonlyArray<string>
  readonly types?: ReadonlyArray<string>
  readonly page?: number
  readonly withHeaders: boolean
  readonly withBody: boolean
}

/** What happened to a request, with Chromium's own numbers for frames. */
export interface SeenRequest {
  readonly frame: string
  readonly event: string
  readonly extensions: ReadonlyArray<string>
  readonly requestId: string
  readonly url: string
  readonly method: string
  readonly type: string
  readonly frameId: number
  readonly parentFrameId: number
  readonly documentLifecycle: string
  readonly timeStamp: number
  /** The address of the document that asks. */
  readonly asker: string
  /** Those of others that may be asking as well. */
  readonly doubts: ReadonlyArray<string>
  readonly requestHeaders?: HeaderList
  readonly responseHeaders?: HeaderList
  readonly requestBody?: object
  readonly error?: string
  readonly statusCode?: number
  readonly statusLine?: string
  readonly fromCache?: boolean
  readonly ip?: string
  readonly redirectUrl?: string
  readonly auth?: object
}

type HeaderList = ReadonlyArray<readonly [name: string, value: string]>
