/*
 * Checks the way of a WebAuthn call from a page to a program for USB security keys and back. The
 * stage's `page` calls `navigator.credentials`; the question set up in `beforeAll` leads to
 * `security-key.ts`, which posts its input to the `keys` server, and what `answer` returns goes
 * back the same way. By default `touch` answers, by repeating the request in a second page, `key`,
 * which has a virtual authenticator. `asked` and `ended` keep track of the requests and are reset
 * before each test.
 */
import { createHash, createPublicKey, verify } from "node:crypto"
import { once } from "node:events"
import { writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { type NativePage, Sessions } from "@ferrune/platform"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { keyQuestion } from "../apps/shell/src/engine/webauthn/chromium-pages.ts"
import { WEBKIT_KEYS_SCRIPT } from "../apps/shell/src/engine/webauthn/document-scripts.ts"
import { promptWith, securityKeys } from "../apps/shell/src/engine/webauthn/host.ts"
import { FILL, folder, page, pages, run, stagePages, windows } from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()

const SITE = "https://keys.example"
const DOCUMENT = `<title>Keys</title><iframe src="/framed" allow="publickey-credentials-create *"></iframe>`

/** What the program for security keys was asked. */
let asked: Array<Record<string, unknown>>
/**
 * A promise that never settles keeps the program waiting, so that only the time or the page can
 * end it.
 */
let answer: (request: Record<string, unknown>) => string | Promise<string>
/** How many times it ended before it was answered. */
let ended = 0

const keys = createServer(async (request, response) => {
  // `close` comes after a finished response, too; `writableFinished` is false if the connection
  // broke before the answer was out.
  response.on("close", () => response.writableFinished || ended++)
  // The request's details are JSON within JSON, hence the second parse below.
  const { origin, request: details } = JSON.parse(await text(request))
  expect(origin).toBe(SITE)
  asked.push(JSON.parse(details))
  response.end(await answer(asked.at(-1)!))
})

/** Chromium's virtual authenticator is plugged in here: the user's key. */
let key: NativePage

const plugIn = async (into: NativePage) => {
  const { session } = await into.opened()
  await session.send("WebAuthn.enable", {})
  await session.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "usb",
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
}

/**
 * Builds code, not bytes: "AQID" becomes an expression that yields 1, 2, 3 in the page.
 */
const bytes = (value: unknown) => `Uint8Array.fromBase64(${JSON.stringify(value)}, { alphabet: "base64url" })`
const ids = (values: unknown) =>
  `[${(values as Array<string>).map((id) => `{ type: "public-key", id: ${bytes(id)} }`).join()}]`

/** No USB key serves extensions that we don't know, so this page's requests go to Chromium's own support. */
const touch = async (request: Record<string, unknown>): Promise<string> => {
  const common = `challenge: ${bytes(request.challenge)}, extensions: { aside: true }`
  const code =
    request.op === "get"
      ? `get({ publicKey: { ${common}, allowCredentials: ${ids(request.ids)} } })`
      : `create({ publicKey: { ${common}, rp: { name: "Keys" }, excludeCredentials: ${ids(request.ids)},
          user: { id: ${bytes(request.user)}, name: "anna", displayName: "Anna" },
          pubKeyCredParams: ${JSON.stringify(request.algorithms)}.map((alg) => ({ type: "public-key", alg })) } })`
  const made = await run(
    `navigator.credentials.${code}.then((made) => JSON.stringify(made), ({ name }) => name === "InvalidStateError" ? '"excluded"' : "null")`,
    key,
  )
  // An excluded key arrives as the JSON string "excluded", which has no `id` and is passed on with
  // its quotes, so that the reply stays valid JSON.
  const { id, response, clientExtensionResults: extensions } = JSON.parse(String(made))
  return id ? JSON.stringify({ id, response, extensions }) : String(made)
}

const visit = async (): Promise<NativePage> => {
  const visited = pages.create("persist:test")
  visited.view.setBounds(FILL)
  windows.all[0]?.addView(visited.view)
  await visited.load(`${SITE}/`)
  return visited
}

/** A document that has just come gets it a moment later. */
const hasKeyboard = () =>
  eventually(async () => [await run("document.hasFocus()"), page.view.isFocused, page.gaps.isOpen], [true, true, false])

beforeAll(async () => {
  await once(keys.listen(0, "127.0.0.1"), "listening")
  // `security-key.ts` finds the server through this variable, and the port is known only now that
  // the server listens.
  vi.stubEnv("FERRUNE_TEST_KEYS", `http://127.0.0.1:${(keys.address() as AddressInfo).port}`)
  const program = join(folder, "security-key")
  const script = join(import.meta.dirname, "security-key.ts")
  // `exec` puts the script in the shell's place, so ending the program also breaks its connection
  // to `keys`, which `ended` counts.
  writeFileSync(program, `#!/bin/sh\nexec "${process.execPath}" "${script}"\n`, { mode: 0o755 })
  const question = keyQuestion(securityKeys(promptWith(program)), () => false)
  new Sessions(windows, pages, join(folder, "arriving"), [question])
  // The site exists only here: `/` gets the document with the frame, and its other paths, such as
  // `/framed` and `/next`, get an empty page.
  pages.interception.add(({ url }) => {
    if (!url.startsWith(SITE)) return undefined
    const body = url === `${SITE}/` ? DOCUMENT : ""
    return { _tag: "Fulfill", status: 200, headers: { "content-type": "text/html" }, body }
  })
})
afterAll(() => {
  keys.closeAllConnections()
  keys.close()
})
beforeEach(async () => {
  asked = []
  ended = 0
  answer = touch
  // A new page with a new authenticator starts without the credentials of the test before. It
  // comes ahead of `page.focus()`, because the keyboard has to end up with `page`.
  key = await visit()
  await plugIn(key)
  await page.load(`${SITE}/`)
  page.focus()
  await hasKeyboard()
})

/** What the call gives, or how it fails. */
const call = (code: string) =>
  run(`navigator.credentials.${code}.then((made) => made, (failure) => \`\${failure?.name}: \${failure?.message}\`)`)
/**
 * `more` and `signal` are pasted in as code, so they can name globals of the page, such as `made`
 * or `leaving`.
 */
const creation = (more = "", signal = "undefined") => `create({ signal: ${signal}, publicKey: {
  challenge: new Uint8Array(16), rp: { name: "Keys" }, user: { id: new Uint8Array(4), name: "anna", displayName: "Anna" },
  pubKeyCredParams: [{ type: "public-key", alg: -7 }], ${more}
} })`

const CANCELLED = "NotAllowedError: Security key request cancelled."

test("a key is registered and signs in, with credentials like Chromium's own", async () => {
  // `made` stays in the page as a global, where the sign-in below takes its `rawId`.
  const made = await run(`navigator.credentials.${creation()}.then((made) => {
    globalThis.made = made
    return [
      made instanceof PublicKeyCredential && made.response instanceof AuthenticatorAttestationResponse,
      new Uint8Array(made.response.getPublicKey()).toBase64(),
      made.rawId.byteLength > 0 && made.toJSON().id === made.id,
    ]
  })`)
  const [isCredential, publicKey, hasId] = made as [boolean, string, boolean]
  expect([isCredential, hasId]).toEqual([true, true])

  const signed = await run(`navigator.credentials.get({ publicKey: {
    challenge: new Uint8Array([1, 2, 3]), allowCredentials: [{ type: "public-key", id: made.rawId, transports: ["usb"] }],
  } }).then(({ response }) =>
    [response.authenticatorData, response.clientDataJSON, response.signature].map((part) => new Uint8Array(part).toBase64()))`)
  const [data, client, signature] = (signed as Array<string>).map((part) => Buffer.from(part, "base64"))
  const spki = createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" })
  // A key signs the authenticator data followed by the SHA-256 hash of the client data, so the
  // same bytes are put together here.
  const proof = Buffer.concat([data!, createHash("sha256").update(client!).digest()])
  expect(verify("sha256", proof, spki, signature!)).toBe(true)
  // The challenge 1, 2, 3 is `AQID` in base64.
  expect(JSON.parse(client!.toString())).toMatchObject({ type: "webauthn.get", challenge: "AQID", origin: SITE })
  expect(asked.map(({ op, other }) => [op, other])).toEqual([
    ["create", true],
    ["get", false],
  ])
})

test("a key is not registered twice", async () => {
  await run(`navigator.credentials.${creation()}.then((made) => { globalThis.made = made })`)
  const again = creation(`excludeCredentials: [{ type: "public-key", id: made.rawId }]`)
  // `touch` hands the id on to `key`, whose authenticator already holds it; the refusal travels
  // back as "excluded" and reaches the page as this error.
  expect(await call(again)).toBe("InvalidStateError: This key is already registered.")
})

test("when the program, the time or the page cancels, the program ends, and the page hears why", async () => {
  // This is the one request here that gets an answer, which is why the last line expects one end
  // fewer than requests.
  answer = () => "null"
  expect(await call(creation())).toBe(CANCELLED)
  answer = () => new Promise(() => {})
  expect(await call(creation("timeout: 300"))).toBe(CANCELLED)
  await run("globalThis.leaving = new AbortController()")
  // The call that timed out may not have got as far as `keys`, so the count is read and not
  // assumed.
  const before = asked.length
  const left = call(creation("", "leaving.signal"))
  // Aborting before the program has asked would not show that a running program is ended.
  await eventually(() => asked.length > before, true)
  await run(`leaving.abort(new TypeError("Changed my mind"))`)
  expect(await left).toBe("TypeError: Changed my mind")
  // On a busy machine the time may be over before the program begins.
  await eventually(() => ended === asked.length - 1, true)
})

test("a page that goes on leaves the key free for the next", async () => {
  answer = () => new Promise(() => {})
  // The inner `void` keeps the page's code from giving back the promise, which would stay pending.
  void run(`void navigator.credentials.${creation()}`)
  await eventually(() => asked.length, 1)
  await page.load(`${SITE}/next`)
  await eventually(() => ended, 1)
  answer = touch
  await hasKeyboard()
  expect(await run(`navigator.credentials.${creation()}.then(({ type }) => type)`)).toBe("public-key")
})

test("frames and requests beyond USB keys stay with Chromium", async () => {
  // In the tests above, `page` has no authenticator of its own, and success comes through `keys`;
  // here Chromium itself can answer in it.
  await plugIn(page)
  const framed = `frames[0].navigator.credentials.${creation()}.then(({ type }) => type, String)`
  expect(await run(framed)).toBe("public-key")
  expect(asked).toEqual([])
  // This answer hands the request back: the program is asked once, and then the credential comes
  // from the authenticator in `page`.
  answer = () => '"native"'
  expect(await run(`navigator.credentials.${creation()}.then(({ type }) => type, String)`)).toBe("public-key")
  expect(asked).toHaveLength(1)
})

test("the script for WebKit's pages asks their message handler", async () => {
  // Plays the part of WebKit's handler: it keeps the request for the check below and answers as a
  // cancelling program does.
  await run(`globalThis.webkit = { messageHandlers: { securityKey: {
    postMessage: async (text) => { globalThis.posted = JSON.parse(text); return "null" },
  } } }; ${WEBKIT_KEYS_SCRIPT}`)
  expect(await call(creation())).toBe(CANCELLED)
  expect(await run("posted")).toMatchObject({ op: "create", name: "anna", algorithms: [-7], resident: "discouraged" })
  expect(asked).toEqual([])
})
