import { dirname } from "node:path"
import { pathToFileURL } from "node:url"
import type { Launch } from "@ferrune/platform"
import { expect, test } from "vitest"
import { linksIn, listenForLinks } from "./incoming-links.ts"

const FILE = import.meta.filename
const FILE_ADDRESS = pathToFileURL(FILE).href

const launch = (...args: ReadonlyArray<string>): Launch => ({ arguments: args, folder: dirname(FILE) })

const listen = (first: Launch) => {
  let startAgain: (launch: Launch) => void = () => {}
  const inbox = listenForLinks(first, (listener) => {
    startAgain = listener
  })
  const taken: Array<string> = []
  return {
    taken,
    take: () => inbox.take((address) => taken.push(address)),
    startAgain: (next: Launch) => startAgain(next),
  }
}

test("a start opens its web links, then its files, then the offline pages in their own order", () => {
  const links = listen(
    launch(
      "--ferrune-pilot=caisse",
      "incoming-links.test.ts",
      "https://a.example/",
      "--ferrune-pilot=tools",
      "--https://x",
    ),
  )
  expect(links.taken).toEqual([])
  links.take()
  expect(links.taken).toEqual(["https://a.example/", FILE_ADDRESS, "ferrune-quarn://tools/", "ferrune-quarn://caisse/"])
})

test("later starts wait until the browser is ready, then hand over at once, and never what is neither link nor file", () => {
  const links = listen(launch())
  links.startAgain(launch("http://b.example/"))
  links.take()
  links.startAgain(
    launch(
      "javascript:alert(1)",
      "file:///nowhere",
      "file://host/x",
      "file:///a%2Fb",
      "nowhere",
      "x".repeat(5000),
      "--ferrune-pilot=none",
      FILE_ADDRESS,
    ),
  )
  expect(links.taken).toEqual(["http://b.example/", FILE_ADDRESS])
})

test("the command line's links are its web addresses", () => {
  expect(linksIn(["--flag=https://a.example", "https://b.example/", "file:///x", "word", "http://c.example"])).toEqual([
    "https://b.example/",
    "http://c.example",
  ])
})
