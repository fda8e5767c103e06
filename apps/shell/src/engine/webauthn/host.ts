import { execFile } from "node:child_process"

const ENDS_WITHIN_MS = 120_000
const MAX_REQUEST = 256 * 1024
/** Cancelled or refused. */
export const NO_CREDENTIAL = "null"

/** Asks the security keys for a credential; ends with the answer for the page. */
type Prompt = (origin: string, request: string, cancellation: AbortSignal) => Promise<string>

export const promptWith =
  (helper: string): Prompt =>
  (origin, request, signal) =>
    new Promise((answer) => {
      // Unlike a time limit of the call's own, this one doesn't wait for a program that refuses to end.
      const limited = AbortSignal.any([signal, AbortSignal.timeout(ENDS_WITHIN_MS)])
      const program = execFile(helper, [], { signal: limited, encoding: "utf8" }, (failure, output) =>
        answer(failure ? NO_CREDENTIAL : output.trim()),
      )
      program.stdin?.on("error", () => answer(NO_CREDENTIAL))
      program.stdin?.end(JSON.stringify({ origin, request }))
    })

export interface SecurityKeyRunner {
  /** Never fails. The empty request cancels the one under way. */
  readonly request: (origin: string, request: unknown) => Promise<string>
  readonly cancel: () => void
}

const isSecureOrigin = (origin: string): boolean =>
  origin.startsWith("https://") && URL.parse(origin)?.origin === origin

/** Makes the runner of each page. Of all pages together only one gets to the keys at a time. */
export const securityKeys = (prompt: Prompt): (() => SecurityKeyRunner) => {
  let active: AbortController | undefined

  return () => {
    let current: AbortController | undefined

    const cancel = () => {
      current?.abort()
      if (active === current) active = undefined
      current = undefined
    }

    const run = async (origin: string, request: string): Promise<string> => {
      const mine = new AbortController()
      active = current = mine
      try {
        const answer = await prompt(origin, request, mine.signal)
        return mine.signal.aborted ? NO_CREDENTIAL : answer
      } catch {
        return NO_CREDENTIAL
      } finally {
        if (current === mine) cancel()
      }
    }

    return {
      cancel,
      request: async (origin, request) => {
        if (request === "") {
          cancel()
          return NO_CREDENTIAL
        }
        const isFit = typeof request === "string" && request.length <= MAX_REQUEST && isSecureOrigin(origin)
        return active === undefined && isFit ? run(origin, request) : NO_CREDENTIAL
      },
    }
  }
}
