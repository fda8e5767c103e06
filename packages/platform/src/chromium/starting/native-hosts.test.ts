/*
 * Registers hosts for several browsers in a temporary folder, then removes the browsers one by one
 * and shares anew after each step, on the same profile folder.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { shareNativeHosts } from "./native-hosts.ts"

test("programs that registered with the user's Chromium are found as long as they are there, after our own", () => {
  const folder = mkdtempSync(join(tmpdir(), "hosts-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  vi.stubEnv("XDG_CONFIG_HOME", folder)
  const register = (browser: string, name: string) => {
    const path = join(folder, browser, "NativeMessagingHosts", name)
    mkdirSync(dirname(path), { recursive: true })
    // The content is the browser's name, so reading a file through its link tells whose
    // registration won.
    writeFileSync(path, browser)
  }
  const found = () => {
    shareNativeHosts(join(folder, "ours"))
    const own = join(folder, "ours", "NativeMessagingHosts")
    // A link left without its target would make this read throw.
    return Object.fromEntries(readdirSync(own).map((name) => [name, readFileSync(join(own, name), "utf8")]))
  }
  register("ours", "a.json")
  for (const name of ["a.json", "b.json", "b.log"]) register("chromium", name)
  for (const name of ["b.json", "c.json"]) register("google-chrome", name)
  expect(found()).toEqual({ "a.json": "ours", "b.json": "chromium", "c.json": "google-chrome" })
  // The link for b.json now leads nowhere; it has to be removed before the name is free for
  // google-chrome's file.
  rmSync(join(folder, "chromium"), { recursive: true })
  expect(found()).toEqual({ "a.json": "ours", "b.json": "google-chrome", "c.json": "google-chrome" })
  rmSync(join(folder, "google-chrome"), { recursive: true })
  expect(found()).toEqual({ "a.json": "ours" })
})
