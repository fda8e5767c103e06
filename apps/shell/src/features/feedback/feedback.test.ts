/*
 * Runs the real Feedback layer against a local HTTP server that gives a set answer to each request
 * in turn. Successes and failures are both turned into strings, so that one list shows what the
 * sender hears each time.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import type { FeedbackDiagnostics, FeedbackReport } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { Feedback } from "./feedback.ts"

const diagnostics: FeedbackDiagnostics = {
  version: "1.0.0",
  platform: "linux",
  arch: "x64",
  osVersion: "6.1",
  shellRuntime: "24",
  chromium: "156",
  extensions: 0,
  profiles: 1,
}
const report: FeedbackReport = { kind: "Bug", title: "Tabs jump", details: "", diagnostics, screenshot: "AAAA" }

test("a report is filed as it was written, or its sender hears why not", async () => {
  const received: Array<unknown> = []
  // In order: a filed report, JSON without the address, and a failing server.
  const answers = [
    [200, '{"url":"https://reports.example/7"}'],
    [200, "{}"],
    [500, ""],
  ] as const
  const server = createServer(async (request, response) => {
    // Pushed before the answer is chosen, so the first request finds length 1 and takes answer 0.
    received.push([request.url, JSON.parse((await request.toArray()).join(""))])
    const [status, body] = answers[received.length - 1] ?? [404, ""]
    response.writeHead(status).end(body)
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const layer = Feedback.layer(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  const send = (what: FeedbackReport) =>
    Feedback.pipe(
      Effect.flatMap((feedback) => feedback.send(what)),
      Effect.match({ onSuccess: ({ url }) => url, onFailure: ({ message }) => message }),
      Effect.provide(layer),
      Effect.runPromise,
    )

  // 65 characters are too many for the schema, so this report fails while it is encoded.
  const tooLong = { ...report, diagnostics: { ...diagnostics, osVersion: "6".repeat(65) } }
  expect([await send(report), await send(report), await send(report), await send(tooLong)]).toEqual([
    "https://reports.example/7",
    "The proxy answered with something unexpected",
    "The server answered 500",
    "The report could not be written",
  ])
  // Three requests for four reports: the one that was too long never left.
  expect(received).toEqual(Array(3).fill(["/v1/feedback", report]))
  server.close()
})
