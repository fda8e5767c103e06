import { setImmediate as nextTurn } from "node:timers/promises"
import type { Frame, Page, PageEvent } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"
import { expect, test } from "vitest"
import { pictureGuard } from "./guarded-picture.ts"

const BANK = "https://bank.example/"

/** A frame whose window runs what it is asked. */
const frameWith = (address: string, side: number, isMain = false) => {
  const inside = Object.assign(new EventTarget(), {
    ...{ innerWidth: side, innerHeight: side },
    ...{ location: new URL(address), origin: "https://bank.example" },
  })
  const run = (code: string) =>
    Effect.promise(async () => {
      await nextTurn()
      return new Function("inside", `with (inside) return ${code}`)(inside) as unknown
    })
  let [url, document] = [address, {}]
  const resize = (to: number) => {
    Object.assign(inside, { innerWidth: to, innerHeight: to })
    inside.dispatchEvent(new Event("resize"))
  }
  const veil = (isVeiled: boolean) => Effect.sync(() => resize(isVeiled ? 0 : side))
  const known = { isMain, url: () => url, isDestroyed: () => false, document: () => document }
  return {
    frame: { ...known, run, veil } as unknown as Frame,
    /** What a picture shows of it. */
    seen: () => (inside.innerWidth > 1 ? url : "nothing"),
    resize,
    show: (next: string) => {
      ;[url, document] = [next, {}]
    },
  }
}

type Shown = ReturnType<typeof frameWith> & { readonly tell: (event: PageEvent) => void }

const whilePictured: ReadonlyArray<readonly [string, string, (shown: Shown) => void, string]> = [
  ["a frame of a site that agents must ask for", BANK, () => {}, "nothing"],
  ["a frame that grows for a moment", BANK, ({ resize }) => [300, 1].forEach(resize), "refused"],
  [
    "a frame that another site comes to for a moment",
    "https://example.com/",
    ({ tell, show }) => {
      tell({ _tag: "FrameNavigated", url: BANK, mainFrame: false })
      show("https://example.com/")
    },
    "refused",
  ],
  ["a frame that leaves a site", BANK, ({ show }) => show("https://example.com/"), "https://example.com/"],
]

test.each(whilePictured)("a picture with %s", async (_, address, change, expected) => {
  const events = Effect.runSync(Queue.unbounded<PageEvent>())
  const main = frameWith("https://example.com/", 800, true)
  const inner = frameWith(address, 300)
  const page = {
    url: () => "https://example.com/",
    frames: () => [main.frame, inner.frame],
    events: Stream.fromQueue(events),
  } as unknown as Page
  const take = Effect.promise(async () => {
    change({ ...inner, tell: (event) => void Queue.offerUnsafe(events, event) })
    await nextTurn()
    return inner.seen()
  })
  const guard = pictureGuard((url) => Effect.succeed(url !== BANK))
  expect(await Effect.runPromise(Effect.catch(guard(page, take), () => Effect.succeed("refused")))).toBe(expected)
})

test.each([
  ["is on its way elsewhere", frameWith(BANK, 800, true)],
  ["has no address of its own", frameWith("about:blank", 800, true)],
])("a picture of a page that %s counts as that of its site", async (_, { frame }) => {
  const page = { url: () => "https://example.com/", frames: () => [frame], events: Stream.empty } as unknown as Page
  const asked: Array<string> = []
  const guard = pictureGuard((url) => Effect.sync(() => asked.push(new URL(url).host) > 0))
  await Effect.runPromise(guard(page, Effect.succeed("a picture")))
  expect(asked).toEqual(["bank.example"])
})
