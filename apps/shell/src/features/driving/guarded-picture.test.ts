/*
 * Checks which addresses `pictureGuard` asks about, using a made-up page and simple rules for what
 * may be read. One test has the page navigate while the picture is taken, the other looks at the
 * address it starts from.
 */
import type { Frame, Page, PageEvent } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"
import { expect, test } from "vitest"
import { pictureGuard } from "./guarded-picture.ts"

const BANK = "https://bank.example/"

/**
 * The page's own address differs from its main frame's possible ones, so a guard that went by the
 * wrong one would show. `run` gives the bank's origin whatever it is asked.
 */
const pageWith = (address: string, events: Stream.Stream<PageEvent> = Stream.empty) => {
  const main = { isMain: true, url: () => address, run: () => Effect.succeed("https://bank.example") }
  return { url: () => "https://example.com/", frames: () => [main as unknown as Frame], events } as unknown as Page
}

test.each([
  ["the page goes to for a moment counts as its own", true, "refused"],
  ["one of its frames goes to is no concern", false, "a picture"],
])("where %s while it is pictured", async (_, mainFrame, expected) => {
  const events = Effect.runSync(Queue.unbounded<PageEvent>())
  const arrive = (url: string) => Queue.offerUnsafe(events, { _tag: "FrameNavigated", url, mainFrame })
  // The page ends where it began, so only the events tell of the bank. Yielding lets the watcher
  // note them before the picture is done.
  const take = Effect.sync(() => [BANK, "https://example.com/"].forEach(arrive)).pipe(
    Effect.andThen(Effect.yieldNow),
    Effect.as("a picture"),
  )
  const picture = pictureGuard((url) => Effect.succeed(url !== BANK))(
    pageWith("https://example.com/", Stream.fromQueue(events)),
    take,
  )
  expect(await Effect.runPromise(Effect.catch(picture, () => Effect.succeed("refused")))).toBe(expected)
})

test.each([
  ["is on its way elsewhere", BANK],
  ["has no address of its own", "about:blank"],
])("a picture of a page that %s counts as that of its site", async (_, address) => {
  const asked: Array<string> = []
  // `push` gives the new length, so this notes the host and allows every address.
  const guard = pictureGuard((url) => Effect.sync(() => asked.push(new URL(url).host) > 0))
  await Effect.runPromise(guard(pageWith(address), Effect.succeed("a picture")))
  expect(asked).toEqual(["bank.example"])
})
