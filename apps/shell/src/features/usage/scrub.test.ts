/*
 * Checks the two scrubbers that telemetry relies on. Nearly all cases run `makeScrubText` over a
 * log-like line and compare the whole result, so both what is replaced and what must stay are
 * pinned. The last test hands that same function to `scrubPayload`, which walks nested records and
 * treats attribute lists specially.
 */
import { expect, test } from "vitest"
import { scrubPayload } from "./scrub-payload.ts"
import { makeScrubText } from "./scrub-text.ts"

/**
 * `userData` lies inside `home`, so the longer place has to win: a file in it becomes
 * `<userData>/…`. A sibling folder that merely begins with the same letters counts as `home` and
 * loses its path.
 */
const places = { userData: "/home/ada/.config/Ferrune", app: "/opt/ferrune/resources", home: "/home/ada" }
const scrub = makeScrubText(places)
const EXTENSION = "abcdefghijklmnopabcdefghijklmnop"

test.each([
  ["GET https://ada:pw@bank.example:8443/account?id=1).", "GET https://[REDACTED]"],
  ["see https://GitHub.com/ada/secret", "see https://github.com/[REDACTED]"],
  ["at https://github.com/ now", "at https://github.com now"],
  ["icon data:image/png;base64,AAAA done", "icon data:[REDACTED] done"],
  ["/home/ada/.config/Ferrune/sidebar.json", "<userData>/sidebar.json"],
  ["/home/ada/.config/Ferrune2/x", "~/[REDACTED:path]"],
  ["open '/home/ada/Taxes 2026/me.pdf' failed", "open '~/[REDACTED:path]' failed"],
  ["open /tmp/letter to bob.txt", "open [REDACTED:path]"],
  ["path=C:\\Users\\Ada\\x.txt", "path=[REDACTED:path]"],
  ["getaddrinfo ENOTFOUND wiki.corp", "getaddrinfo ENOTFOUND [REDACTED:host]"],
  ["loaded bank.example/login?x", "loaded [REDACTED:url]"],
  ["host bank.co:8080, service.name and github.com", "host [REDACTED:host], service.name and github.com"],
  ["from 192.168.1.20:53124", "from [REDACTED:ip]"],
  ["from [2001:db8::8a2e:370:7334]:443, fe80::1%eth0 and ::1", "from [REDACTED:ip], [REDACTED:ip] and [REDACTED:ip]"],
  ["2001:db8::1: no route", "[REDACTED:ip] no route"],
  ["local:2001:db8::1. Or 2001:db8:1:2:3:4:5:6:443", "local:[REDACTED:ip] Or [REDACTED:ip]"],
  ["at 12:30:45 in std::vector, module a:b:c", "at 12:30:45 in std::vector, module a:b:c"],
  ["mail ada.l+x@post.example now", "mail [REDACTED:email] now"],
  [`extension ${EXTENSION} crashed`, "extension [REDACTED:extension] crashed"],
])("%s", (text, clean) => {
  expect(scrub(text)).toBe(clean)
})

// The cut adds one character: 9000 letters come out as 8192 and an ellipsis, while exactly 8192
// stay untouched.
test("only the beginning of a very long text is kept", () => {
  expect(scrub("x".repeat(8192))).toHaveLength(8192)
  expect(scrub("x".repeat(9000))).toBe(`${"x".repeat(8192)}…`)
})

test("what names the machine is taken out of exported records, and its keys are listed", () => {
  const attribute = (key: string, stringValue = "/home/ada/x") => ({ key, value: { stringValue } })
  const record = {
    count: 3,
    attributes: [
      attribute("process.pid"),
      attribute("log"),
      attribute("host.name"),
      attribute("process.pid"),
      attribute("http.request.header.cookie"),
    ],
    others: [attribute("log", "fine")],
  }
  // `process.pid` stands twice in the record but is listed once, in the order of first appearance.
  // A list that loses nothing, such as `others`, gets no entry of redacted keys.
  const dropped = ["process.pid", "host.name", "http.request.header.cookie"]
  expect(scrubPayload(record, scrub)).toEqual({
    count: 3,
    attributes: [
      attribute("log", "~/[REDACTED:path]"),
      {
        key: "ferrune.redacted.keys",
        value: { arrayValue: { values: dropped.map((stringValue) => ({ stringValue })) } },
      },
    ],
    others: [attribute("log", "fine")],
  })
})
