/*
 * Runs the feed reader against a real HTTPS server on the loopback address, with a certificate
 * made for the run. The road given to the reader sends every host name to that server and notes
 * the name in `asked`, so the tests can tell a refusal before the look-up from one after it. The
 * address check is tested by itself at the end.
 */
import { once } from "node:events"
import type { ServerResponse } from "node:http"
import { createServer } from "node:https"
import type { AddressInfo } from "node:net"
import { Effect } from "effect"
import { afterAll, beforeAll, expect, test } from "vitest"
import { createCertificate } from "../../../../../packages/platform/src/chromium/serving/certificate.ts"
import { type FeedRoad, readFeed } from "./feed.ts"
import { isPublicAddress } from "./public-address.ts"

const LIMIT = 512 * 1024

/**
 * The two long answers lie on either side of the limit: exactly 524288 bytes pass, one more
 * doesn't.
 */
const answers: Readonly<Record<string, (response: ServerResponse) => unknown>> = {
  "/feed": (response) => response.end('{"a":"é"}'),
  "/moved": (response) => response.writeHead(301, { location: "/feed" }).end(),
  "/full": (response) => response.end("x".repeat(LIMIT)),
  "/too-full": (response) => response.end("x".repeat(LIMIT + 1)),
}
const certificate = createCertificate()
const server = createServer(certificate, ({ url = "" }, response) => answers[url]?.(response))
const asked: Array<string> = []
/**
 * Filled in once the server listens, because the system picks its port.
 */
let road: FeedRoad

beforeAll(async () => {
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  road = {
    resolve: (host, found) => {
      asked.push(host)
      found(null, "127.0.0.1")
    },
    // The server's own address is a loopback one, which the real check would refuse.
    isPublic: () => true,
    port: (server.address() as AddressInfo).port,
    ca: certificate.cert,
  }
})
afterAll(() => void server.close())

const read = (url: string, over: Partial<FeedRoad> = {}) =>
  Effect.runPromise(
    Effect.match(readFeed(url, { ...road, ...over }), {
      onSuccess: (text) => text,
      onFailure: ({ message }) => message,
    }),
  )

test("a feed is read whole from the one address that was checked, or not at all", async () => {
  expect(await read("https://interface/feed")).toBe('{"a":"é"}')
  expect(asked).toEqual(["interface"])
  expect(await read("https://interface/moved")).toBe("Feed unavailable")
  expect((await read("https://interface/full")).length).toBe(LIMIT)
  expect(await read("https://interface/too-full")).toBe("Feed too large")
  // With the real check back in place, the same address is refused although the server would
  // answer.
  expect(await read("https://interface/feed", { isPublic: isPublicAddress })).toBe("Private address")
  // This name reaches the same server too, so what stops the read is the certificate.
  expect(await read("https://feeds.example/feed")).toMatch(/certificate/)
})

test("only plain HTTPS addresses with a name are asked for at all", async () => {
  // The list is shared with the test above, whose look-ups would otherwise count here.
  asked.length = 0
  for (const url of [
    "http://a.example/",
    "https://a.example:8443/",
    "https://me@a.example/",
    "https://[::1]/",
    "https://9.9.9.9/",
    "a",
  ]) {
    expect(await read(url), url).toBe("Unsupported feed address")
  }
  expect(asked).toEqual([])
})

test("addresses of this machine, of its network and of no machine are not public", () => {
  const refused = [
    "127.0.0.1",
    "10.1.2.3",
    "192.168.0.1",
    "172.31.9.9",
    "100.64.0.1",
    "169.254.169.254",
    "224.0.0.1",
    "255.255.255.255",
    "::1",
    "2606:4700::1",
    "",
  ]
  expect(refused.filter(isPublicAddress)).toEqual([])
  expect(["9.9.9.9", "172.32.0.1", "100.128.0.1"].every(isPublicAddress)).toBe(true)
})
