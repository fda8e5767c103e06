/*
 * Tests the link rules by themselves, then the whole installer against real files in a temporary
 * folder that is made anew for each test. The link's place and the script runner are passed in, so
 * neither the real command folder nor an administrator's prompt is touched. Outcomes are flattened
 * to strings, which lets one helper serve success, cancellation and failure alike.
 */
import { mkdirSync, mkdtempSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Effect } from "effect"
import { afterEach, beforeEach, expect, test } from "vitest"
import { installTool, linkPlan, unlinkableReason } from "./install-tool.ts"

let folder = ""
const tool = () => join(folder, "vesk-tool")

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-tool-"))
  // An empty file is enough, because the installer checks that the tool is there and doesn't run
  // it.
  writeFileSync(tool(), "")
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The default script makes no link, so a test that reaches it by mistake gets a failure that ends
 * in "unexpected".
 */
const install = (link: string, runScript = async (): Promise<string> => "unexpected") =>
  Effect.runPromise(
    Effect.match(installTool(tool(), { link, runScript }), {
      onSuccess: () => "linked",
      onFailure: (failure) => (failure._tag === "CliInstallFailed" ? failure.message : failure._tag),
    }),
  )

const other = "/Applications/Other.app/Contents/Resources/vesk"

test("only a link to another copy's tool gives way", () => {
  const plans = [
    { _tag: "Missing" },
    { _tag: "Other" },
    ...["/bin/vesk", other, "/usr/bin/ls"].map((target) => ({ _tag: "Linked", target })),
  ]
  expect(plans.map((state) => linkPlan(state as never, "/bin/vesk"))).toEqual([
    "Link",
    "Refuse",
    "Done",
    "Link",
    "Refuse",
  ])
  expect([unlinkableReason("/Volumes/Vesk/a"), unlinkableReason("/x/AppTranslocation/y")]).not.toContain(undefined)
})

test("the user links it alone where that is allowed", async () => {
  const link = join(folder, "link")
  symlinkSync(other, link)
  expect([await install(link), readlinkSync(link)]).toEqual(["linked", tool()])
  // The second run finds the link that the first one made and stops at "Done".
  expect(await install(link)).toBe("linked")
  writeFileSync(join(folder, "file"), "")
  expect(await install(join(folder, "file"))).toContain("Something else is already installed")
})

test("an administrator links it elsewhere, and what counts is the link", async () => {
  // The parent folder doesn't exist, so the direct link fails and the script has its turn.
  const link = join(folder, "missing", "link")
  expect(await install(link, async () => "execution error: User canceled. (-128)")).toBe("CliInstallCancelled")
  expect(await install(link, async () => " no room \n")).toBe("macOS did not make the link: no room")
  // It prints something and still makes the link, which shows that output alone doesn't mean
  // failure.
  const make = async () => {
    mkdirSync(join(folder, "missing"))
    symlinkSync(tool(), link)
    return "a warning"
  }
  expect(await install(link, make)).toBe("linked")
})
