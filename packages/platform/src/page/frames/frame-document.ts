import { randomUUID } from "node:crypto"

interface Showing {
  readonly document: FrameDocument
  readonly isRemoved: boolean
}

/** One document of a frame. */
export class FrameDocument {
  /** What extensions know it by. */
  readonly id = randomUUID().replaceAll("-", "").toUpperCase()
  #url: string
  readonly #frame: Showing
  readonly #end = Promise.withResolvers<void>()

  constructor(frame: Showing, url = "") {
    this.#frame = frame
    this.#url = url
  }

  /** The last address that it had, as Chromium knows it. */
  get url(): string {
    return this.#url
  }

  /** It changed that by itself. */
  moved(url: string): void {
    this.#url = url
  }

  /** False once the frame shows another one, or is gone. */
  get isHere(): boolean {
    return this.#frame.document === this && !this.#frame.isRemoved
  }

  /** Settles when all of it has been read, or when it is gone. */
  get parsed(): Promise<void> {
    return this.#end.promise
  }

  /** For what hears of it. */
  endParsing(): void {
    this.#end.resolve()
  }
}
