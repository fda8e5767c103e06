import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { UiRequest, WebAnswer } from "@ferrune/engine"
import { answerWith } from "@ferrune/platform/answer"
import { quarnPilots } from "@ferrune/protocol"

export interface QuarnFiles {
  readonly folder: string
  /** By file name, in hexadecimal. */
  readonly digests: Readonly<Record<string, string>>
}

const SCRIPT_START = "<script>"

const REFUSED_POWERS = [
  "camera",
  "microphone",
  "geolocation",
  "display-capture",
  "clipboard-read",
  "clipboard-write",
  "fullscreen",
  "payment",
  "usb",
]

const sha256 = (content: string | Uint8Array, encoding: "hex" | "base64") =>
  createHash("sha256").update(content).digest(encoding)

const scriptIn = (page: string): string | undefined => {
  const start = page.indexOf(SCRIPT_START)
  const end = page.lastIndexOf("</script>")
  if (start < 0 || end < start) return undefined
  // Chromium hashes what it parsed, and a parser makes every line end a line feed.
  return page.slice(start + SCRIPT_START.length, end).replaceAll(/\r\n?/g, "\n")
}

const headersFor = (script: string) => ({
  "Content-Type": "text/html; charset=utf-8",
  "Content-Security-Policy": [
    "default-src 'none'",
    `script-src 'sha256-${sha256(script, "base64")}'`,
    "style-src 'unsafe-inline'",
    "img-src data:",
    "font-src data:",
    "connect-src 'none'",
    "frame-src 'none'",
    "worker-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
    "sandbox allow-scripts",
  ].join("; "),
  "Permissions-Policy": REFUSED_POWERS.map((power) => `${power}=()`).join(", "),
  "Cache-Control": "no-store",
  "X-Content-Type-Options": "nosniff",
})

/** Answers with an offline page for as long as its file is the one that was built. */
export const quarnDocument =
  ({ folder, digests }: QuarnFiles) =>
  async ({ url, method }: UiRequest): Promise<WebAnswer> => {
    const pilot = quarnPilots.find((candidate) => candidate.url === url)
    if (pilot === undefined || method !== "GET") return answerWith(null, { status: 404 })
    const name = `${pilot.id}.html`
    const stored = await readFile(join(folder, name)).catch(() => Buffer.of())
    const page = stored.toString("utf8")
    const script = sha256(stored, "hex") === digests[name] ? scriptIn(page) : undefined
    if (script === undefined) return answerWith(null, { status: 503 })
    return answerWith(page, { headers: headersFor(script) })
  }
