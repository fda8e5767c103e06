/*
 * Pins down the small pure helpers that the interface uses for splits, permissions, site security,
 * settings, downloads, updates and themes. Each test calls a helper directly with literal values,
 * so there is no shared state and the order of the tests doesn't matter. The cases sit mainly at
 * the edges, where a value is clamped, refused or replaced by a fallback.
 */
import { expect, test } from "vitest"
import type { Download } from "./downloads/download.ts"
import { downloadProgress, thumbnailUrl } from "./downloads/interface-downloads.ts"
import { DownloadId } from "./identifiers.ts"
import { shownUpdateStatus, withMovedDivider } from "./messages/interface-window.ts"
import { permissionRequestText, siteSecurityOf } from "./pages/interface-permissions.ts"
import { extensionIdOf, searchEngineLabel } from "./settings/interface-settings.ts"
import { someTab } from "./testing.ts"
import { clampLightness, themeModeOf, withoutPrivateTheme } from "./themes/interface-themes.ts"
import { DEFAULT_THEME, PRIVATE_THEME } from "./themes/preset-themes.ts"

test("a split divider stops at the least width of the panes beside it", () => {
  // A move of 0.3 would leave the second pane 0.2, below the least width of 0.25, so only 0.25 of
  // it is applied.
  expect(withMovedDivider([0.5, 0.5], 0, 0.3, 0.25)).toEqual([0.75, 0.25])
  expect(withMovedDivider([0.5, 0.5], 0, -0.4, 0.25)).toEqual([0.25, 0.75])
  // Divider 1 would need a third pane; with two panes nothing moves.
  expect(withMovedDivider([0.5, 0.5], 1, 0.1, 0.25)).toEqual([0.5, 0.5])
  // The first pane is already narrower than the least width. It may not shrink further, yet it
  // isn't widened unasked either; the next case shows that it can grow back to 0.25.
  expect(withMovedDivider([0.125, 0.625, 0.25], 0, -0.1, 0.25)).toEqual([0.125, 0.625, 0.25])
  expect(withMovedDivider([0.125, 0.625, 0.25], 0, 0.125, 0.25)).toEqual([0.25, 0.5, 0.25])
})

test("a permission prompt reads as one sentence", () => {
  // Camera and microphone merge into one phrase, which here comes before the location although
  // Location was asked first.
  expect(permissionRequestText(["Location", "Camera", "Microphone"])).toBe(
    "use your camera and microphone and know your location",
  )
  expect(permissionRequestText(["Notifications", "Location", "Camera"])).toBe(
    "show notifications, know your location and use your camera",
  )
  expect(permissionRequestText(["Apps"])).toBe("open a link in another app")
  // Without an app's name the scheme is shown; with one, the name replaces the whole phrase.
  expect(permissionRequestText(["Apps"], { scheme: "zed", app: null })).toBe("open a zed: link in another app")
  expect(permissionRequestText(["Apps"], { scheme: "zed", app: "Zed" })).toBe("open Zed")
  expect(permissionRequestText([])).toBe("")
})

test("a site counts as secure over https with a trusted certificate", () => {
  const securityAt = (url: string, certificateError = false) => siteSecurityOf(someTab("1", { url, certificateError }))
  expect(securityAt("https://a.com/")).toBe("Secure")
  // A certificate error outweighs the https scheme.
  expect(securityAt("https://a.com/", true)).toBe("CertificateError")
  expect(securityAt("http://a.com/")).toBe("NotSecure")
})

test("an extension's id is found in a pasted link", () => {
  const id = "abcdefghijklmnopabcdefghijklmnop"
  const links = [
    ` ${id.toUpperCase()} `,
    `https://store.example/detail/name/${id}`,
    `https://s.example/?id=${id}&hl=en`,
  ]
  // Spaces around the id are dropped and capitals lowered before it is returned.
  expect(links.map(extensionIdOf)).toEqual([id, id, id])
  // Refused are 31 letters, 33 letters, a letter beyond p, and an id with another letter directly
  // in front, also inside a link.
  expect([id.slice(1), `${id}a`, `${id.slice(1)}q`, `x${id}`, `https://a.com/x${id}`].map(extensionIdOf)).toEqual(
    Array(5).fill(null),
  )
})

test("a search engine is named by its label or its host", () => {
  expect(searchEngineLabel({ _tag: "Brave" })).toBe("Brave Search")
  // The template is trimmed and its host lowered, while the port stays in the label.
  expect(searchEngineLabel({ _tag: "Custom", template: " https://Find.Example:8080/?q=%s " })).toBe("find.example:8080")
  // Without the %s placeholder the template's host isn't used as the label.
  expect(searchEngineLabel({ _tag: "Custom", template: "https://find.example/" })).toBe("Google")
})

test("a download's progress is known once its size is", () => {
  const download: Download = {
    id: DownloadId.make("a-1"),
    name: "a.zip",
    url: "https://a.com/a.zip",
    state: "Progressing",
    receivedBytes: 150,
    totalBytes: 0,
    startedAt: 0,
  }
  expect(downloadProgress(download)).toBeNull()
  expect(downloadProgress({ ...download, totalBytes: 600 })).toBe(0.25)
  // 150 of 100 bytes would be 1.5, so the result is capped at 1.
  expect(downloadProgress({ ...download, totalBytes: 100 })).toBe(1)
  // The state decides here: totalBytes is still 0, which would otherwise give null.
  expect(downloadProgress({ ...download, state: "Completed" })).toBe(1)
  // The slash in the id is escaped so that it stays one path segment, and 40.5 rounds up to 41.
  expect(thumbnailUrl(DownloadId.make("a/1"), 40.5)).toBe("vesk-file://thumbnail/a%2F1?size=41")
})

test("automatic update checks stay silent until an update is ready", () => {
  // Only the Ready status carries the version of the update.
  const shown = (_tag: "Idle" | "UpToDate" | "Ready", manual: boolean) =>
    shownUpdateStatus({ version: "1", status: _tag === "Ready" ? { _tag, version: "2" } : { _tag }, manual })?._tag
  expect([shown("UpToDate", false), shown("UpToDate", true), shown("Ready", false), shown("Idle", true)]).toEqual([
    undefined,
    "UpToDate",
    "Ready",
    undefined,
  ])
})

test("the theme editor offers the public themes and keeps colours in their scheme's band", () => {
  expect(withoutPrivateTheme([DEFAULT_THEME, PRIVATE_THEME])).toEqual([DEFAULT_THEME])
  expect([themeModeOf(DEFAULT_THEME), themeModeOf(PRIVATE_THEME)]).toEqual(["Auto", "Dark"])
  // Light colours are held to at most 0.93 and dark ones to at least 0.1; 0.2 lies within the dark
  // band and is unchanged.
  expect([clampLightness(1, "Light"), clampLightness(0.2, "Dark"), clampLightness(0, "Dark")]).toEqual([0.93, 0.2, 0.1])
})
