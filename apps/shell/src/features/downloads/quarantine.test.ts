import { expect, it } from "vitest"
import { quarantineValue, zoneIdentifier } from "./quarantine.ts"

it.each([
  [
    "its address and page, without passwords",
    { url: "https://ann:secret@files.test/a.zip", referrer: "https://a.test/x\r\ny" },
    ["ReferrerUrl=https://a.test/xy", "HostUrl=https://files.test/a.zip"],
  ],
  ["its address alone", { url: "http://files.test/", referrer: "about:blank" }, ["HostUrl=http://files.test/"]],
  ["nothing of a private page", { url: "" }, ["HostUrl=about:internet"]],
])("marks a file on Windows with %s", (_, source, lines) => {
  expect(zoneIdentifier(source)).toBe(["[ZoneTransfer]", "ZoneId=3", ...lines, ""].join("\r\n"))
})

it("marks a file on a Mac with the time in seconds", () => {
  expect(quarantineValue(0x65f0_1234 * 1000 + 999, "ID")).toBe("0081;65f01234;Vesk;ID")
})
