/*
 * Checks how addresses from the command line and from system events are kept, filtered and handed
 * on. `listen` puts an `EventEmitter` in the system's place: a test emits `url`, `file` or `again`
 * and then reads in `taken` what came through.
 */
import { EventEmitter } from "node:events"
import { expect, test } from "vitest"
import { listenForLinks } from "./incoming-links.ts"

const listen = (...args: ReadonlyArray<string>) => {
  const system = new EventEmitter()
  const inbox = listenForLinks(args, {
    onOpenUrl: (listener) => void system.on("url", listener),
    onOpenFile: (listener) => void system.on("file", listener),
    onSecondInstance: (listener) => void system.on("again", listener),
  })
  const taken: Array<string> = []
  return { system, taken, take: () => inbox.take((address) => taken.push(address)) }
}

test("the command line gives its web links, then the offline pages in their own order", () => {
  // `caisse` is named first yet comes out last, since the pages follow the order of `quarnPilots`
  // and not that of the arguments.
  const links = listen("node", "https://a.example/", "--ferrune-pilot=caisse", "--ferrune-pilot=tools", "--https://x")
  links.take()
  expect(links.taken).toEqual(["https://a.example/", "ferrune-quarn://tools/", "ferrune-quarn://caisse/"])
})

test("what arrives before the browser is ready waits its turn; the rest is handed on at once", () => {
  const links = listen()
  links.system.emit("file", "/tmp/a file.html")
  links.system.emit("url", "javascript:alert(1)")
  links.system.emit("url", "https://a.example/")
  expect(links.taken).toEqual([])
  links.take()
  expect(links.taken).toEqual(["file:///tmp/a%20file.html", "https://a.example/"])

  // Two of the four pass: `none` is no page's id, and a `file:` address among the arguments is not
  // taken as a web link.
  links.system.emit("again", ["--ferrune-pilot=manage", "--ferrune-pilot=none", "http://b.example/", "file:///x"])
  expect(links.taken.slice(2)).toEqual(["http://b.example/", "ferrune-quarn://manage/"])
})
