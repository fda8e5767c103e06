/*
 * Runs the updater against a local HTTP server and a temporary folder, then tests the update rules
 * on their own. Each path in `feeds` stands for one kind of release, and `check` takes an updater
 * through one of them until it settles. The checks share the folder, so a test that leaves a file
 * there would upset those that expect it empty.
 */
import { createHash } from "node:crypto"
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { UpdateStatus } from "@ferrune/protocol"
import { Effect } from "effect"
import { afterAll, beforeAll, describe, expect, it, test } from "vitest"
import { betaFeedOf, compareVersions, feedUrlOf, newestReleaseTag, routeOf } from "./update-rules.ts"
import { makeUpdater } from "./updater.ts"

const BUILD = Buffer.from("the new build")
/**
 * The defaults describe `BUILD` truthfully, and `over` replaces single fields of the file. Each
 * bad feed is thus wrong in one point only.
 */
const release = (over: object = {}) => ({
  version: "2.0.0",
  files: [
    {
      kind: "AppImage",
      name: "Ferrune.AppImage",
      size: BUILD.length,
      sha512: createHash("sha512").update(BUILD).digest("base64"),
      ...over,
    },
  ],
})

/**
 * "/old" offers 1.0.0, the very version that `check` runs as, so it counts as up to date.
 * "/missing" isn't listed and is answered with 404.
 */
const feeds: Readonly<Record<string, unknown>> = {
  "/new/RELEASES.json": release(),
  "/old/RELEASES.json": { ...release(), version: "1.0.0" },
  "/forged/RELEASES.json": release({ sha512: "AAAA" }),
  "/swollen/RELEASES.json": release({ size: 3 }),
}
const server = createServer(({ url = "" }, response) => {
  // Answers in whatever folder the file is asked for, since the updater looks for it beside the
  // feed.
  if (url.endsWith(".AppImage")) return response.end(BUILD)
  if (!(url in feeds)) response.statusCode = 404
  response.end(JSON.stringify(feeds[url] ?? {}))
})
/**
 * Set once the server listens, so it may be read only inside a running test.
 */
let address = ""
const folder = mkdtempSync(join(tmpdir(), "ferrune-updates-"))
beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is known only after "listening".
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true })
})

/**
 * The states at which a check has come to its end: `UpToDate`, `Ready` or `Failed`.
 */
const settled = (status: UpdateStatus) => !["Idle", "Checking", "Downloading"].includes(status._tag)

/** What a user's check comes to, and what a restart would then install. */
const check = (feed: string) =>
  Effect.gen(function* () {
    const installed: Array<string> = []
    const updater = yield* makeUpdater({
      version: "1.0.0",
      source: { kind: "AppImage", feed: `${address}/${feed}/RELEASES.json` },
      folder,
      // Only notes the path, so nothing is really installed.
      install: (path) => void installed.push(path),
      runFork: Effect.runFork,
    })
    const seen: Array<string> = []
    const status = yield* Effect.callback<UpdateStatus>((resume) => {
      // The listener must be there before `check()`, which reports "Checking" before it returns.
      updater.onChange(() => {
        const { status } = updater.state()
        seen.push(status._tag)
        if (settled(status)) resume(Effect.succeed(status))
      })
      updater.check()
    })
    // Called after every outcome, to show that nothing is installed unless a build is ready.
    updater.restart()
    return { status, seen, installed }
  }).pipe(Effect.scoped, Effect.runPromise)

describe("a check", () => {
  it("finds, downloads and offers a newer build, and installs that one only", async () => {
    const { status, seen, installed } = await check("new")
    expect([status, seen]).toEqual([{ _tag: "Ready", version: "2.0.0" }, ["Checking", "Downloading", "Ready"]])
    expect(installed.map((path) => readFileSync(path, "utf8"))).toEqual(["the new build"])
    // Leaves the shared folder empty for the cases below.
    rmSync(installed[0] ?? "")
  })

  it.each([
    ["old", { _tag: "UpToDate" }],
    ["forged", { _tag: "Failed", message: "Vesk could not update: Ferrune.AppImage is not what the release says" }],
    ["swollen", { _tag: "Failed", message: "Vesk could not update: Ferrune.AppImage is larger than the release says" }],
    ["missing", { _tag: "Failed", message: "Vesk could not update: RELEASES.json: 404 Not Found" }],
  ])("of a feed that is %s offers nothing and keeps nothing", async (feed, status) => {
    const outcome = await check(feed)
    // The forged build is written in full before its digest fails, so an empty folder shows that
    // it was deleted again.
    expect([outcome.status, outcome.installed, readdirSync(folder)]).toEqual([status, [], []])
  })
})

test("versions are compared by number, and tags of another form never count", () => {
  expect(compareVersions("v1.2.10", "1.2.9")).toBeGreaterThan(0)
  expect(compareVersions("1.2", "1.2.0")).toBeLessThan(0)
  // By number v0.10.0 is above v0.2.0. The two higher ones don't count: one lacks the "v", the
  // other has a suffix.
  expect(newestReleaseTag(["v0.2.0", "v0.10.0", "0.11.0", "v0.12.0-beta"])).toBe("v0.10.0")
})

test.each([
  [
    [
      ["v0.2.0", false, true],
      ["v0.1.9", false, false],
      ["v0.3.0", true, true],
    ],
    "/download/v0.2.0/RELEASES.json",
  ],
  [
    [
      ["v0.2.0", false, false],
      ["v0.1.9", false, true],
    ],
    "/latest/download/RELEASES.json",
  ],
] as const)("betas are followed only while the newest release is one (%#)", (tags, path) => {
  // In the first case the draft v0.3.0 is passed over and the prerelease v0.2.0 is followed. In
  // the second the beta is older than the newest release, so the stable feed stays.
  const releases = tags.map(([tag_name, draft, prerelease]) => ({ tag_name, draft, prerelease }))
  const feed = "https://releases.invalid/latest/download/RELEASES.json"
  expect(betaFeedOf(feed, releases).url).toBe(`https://releases.invalid${path}`)
})

test("only a feed on this machine takes the place of the releases, and one switch ends it all", () => {
  const own = "http://localhost:1/feed.json"
  const feeds = [{ VESK_UPDATE_URL: own }, { VESK_UPDATE_URL: own, VESK_UPDATES: "0" }].map((env) =>
    feedUrlOf(env, "x64"),
  )
  expect(feeds).toEqual([own, undefined])
  // An address elsewhere is ignored rather than refused, and the stable feed takes its place.
  expect(feedUrlOf({ VESK_UPDATE_URL: "https://evil.example/" }, "arm64")).toMatch(
    /\/releases\/latest\/download\/RELEASES\.json$/,
  )
})

test.each([
  ["linux", { appImage: "/a" }, "AppImage"],
  ["linux", { packageType: "deb" }, "Deb"],
  ["linux", {}, "Cannot"],
  ["win32", { installed: true }, "Nsis"],
  ["win32", {}, "Cannot"],
  ["darwin", {}, "Squirrel"],
] as const)("a copy on %s (%j) updates itself by %s", (platform, over, route) => {
  // Starts from a copy with no marks of its kind, to which each row adds at most one.
  const where = { platform, appImage: undefined, packageType: undefined, installed: false, ...over }
  expect(routeOf(where)._tag).toBe(route)
})
