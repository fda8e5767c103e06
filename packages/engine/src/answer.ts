/** What is read of the answer to a request. A `Response` is one too, but the first of those loads 4 MB of Node's own code. */
export interface WebAnswer extends Pick<Response, "ok" | "status" | "statusText" | "url"> {
  readonly headers: Iterable<[string, string]> & Pick<Headers, "get">
  readonly bytes: () => Promise<Uint8Array>
  readonly text: () => Promise<string>
  readonly json: () => Promise<unknown>
}
