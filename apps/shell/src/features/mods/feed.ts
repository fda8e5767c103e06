/*
 * Downloads the text of a feed under strict limits on address, size and time. The address is
 * judged by its form first, then the host is looked up and the result judged inside the
 * connection's own look-up, and then the body is gathered up to a limit. Each way of failing ends
 * as a `FeedFailed` with a short message. `FeedRoad` holds the parts that touch the network, so
 * that tests can replace them.
 */
import { lookup } from "node:dns"
import { request } from "node:https"
import { isIP, type LookupFunction } from "node:net"
import { Effect, Schema } from "effect"
import { isPublicAddress } from "./public-address.ts"

const MOST_BYTES = 512 * 1024
const PATIENCE = "12 seconds"

class FeedFailed extends Schema.TaggedError<FeedFailed>()("FeedFailed", { message: Schema.String }) {}

export interface FeedRoad {
  /** Finds one IPv4 address for a host. */
  readonly resolve: (host: string, found: (error: Error | null, address: string) => void) => void
  readonly isPublic: (address: string) => boolean
  readonly port?: number
  /** Certificates to trust beside the usual ones. */
  readonly ca?: string
}

const INTERNET: FeedRoad = {
  resolve: (host, found) => lookup(host, { family: 4 }, (error, address) => found(error, address)),
  isPublic: isPublicAddress,
}

const isSupported = (address: URL | null): address is URL =>
  address !== null &&
  address.protocol === "https:" &&
  `${address.port}${address.username}${address.password}` === "" &&
  isIP(address.hostname.replace(/^\[|\]$/g, "")) === 0

/** Connects to the very address that was checked: a second look-up could lead elsewhere. */
const checkedLookup =
  ({ resolve, isPublic }: FeedRoad): LookupFunction =>
  (host, { all }, answer) =>
    resolve(host, (error, address) => {
      const problem = error ?? (isPublic(address) ? null : new Error("Private address"))
      if (problem !== null) return answer(problem, "")
      // Node asks in two forms: with `all` it expects a list, otherwise the address and its family
      // as separate arguments.
      if (all) return answer(null, [{ address, family: 4 }])
      answer(null, address, 4)
    })

const fetchFeed = (address: URL, road: FeedRoad, signal: AbortSignal): Promise<string> =>
  new Promise((resolve, reject) => {
    // Without a shared agent no open connection is reused, so each read goes through the checked
    // look-up.
    const sent = request(
      address,
      {
        agent: false,
        family: 4,
        headers: { accept: "application/json" },
        lookup: checkedLookup(road),
        signal,
        ...(road.port !== undefined && { port: road.port }),
        ...(road.ca !== undefined && { ca: road.ca }),
      },
      (response) => {
        const refuse = (problem: string) => {
          response.destroy()
          reject(new Error(problem))
        }
        // `request` doesn't follow redirects, so a 301 ends here like any other status but 200.
        if (response.statusCode !== 200) return refuse("Feed unavailable")
        const chunks: Array<Buffer> = []
        let size = 0
        // The size is tested before a chunk is kept, so the kept chunks never exceed the limit.
        response.on("data", (chunk: Buffer) => {
          size += chunk.length
          if (size > MOST_BYTES) refuse("Feed too large")
          else chunks.push(chunk)
        })
        response.on("error", reject)
        // Decoding waits for the joined bytes, since a character such as `é` may be split between
        // two chunks.
        response.on("end", () => resolve(Buffer.concat(chunks).toString()))
      },
    )
    sent.on("error", reject)
    sent.end()
  })

/** Reads a mod's feed: from a public address alone, without cookies, credentials or redirects. */
export const readFeed = (url: string, road: FeedRoad = INTERNET): Effect.Effect<string, FeedFailed> =>
  Effect.suspend(() => {
    const address = URL.parse(url)
    if (!isSupported(address)) return Effect.fail(new FeedFailed({ message: "Unsupported feed address" }))
    // When the time runs out, the interruption aborts `signal`, which also ends the request.
    return Effect.tryPromise({
      try: (signal) => fetchFeed(address, road, signal),
      catch: (cause) => new FeedFailed({ message: cause instanceof Error ? cause.message : String(cause) }),
    })
  }).pipe(
    Effect.timeoutOrElse({
      duration: PATIENCE,
      orElse: () => Effect.fail(new FeedFailed({ message: "The feed took too long" })),
    }),
  )
