/*
 * Drives hosted scripts and an offscreen page in a real browser and checks their results, their
 * limits and how they end. A small helper opens a host whose calls are echoed back, or refused for
 * one tag, and whose console lines land in an array that the test can pass in. The network test
 * puts a TCP and a UDP listener on the loopback address and tries one way out after another
 * against them, so that an empty list of what was heard is the proof. The stage has to be set up
 * before the tests, since the hosts and the page are made from its pages and its Chromium.
 */
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { capturePng, ScriptHost } from "@ferrune/platform"
import sharp from "sharp"
import { expect, test } from "vitest"
import { chromium, pages, run, stagePages, withBody } from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()

/**
 * The array is filled while the host runs, so a test that wants the console passes its own and
 * reads it after the answer.
 */
const openHost = (lines: Array<object> = []) =>
  ScriptHost.open(pages, chromium.devtools, {
    call: async (tag, payload) => {
      // The script should see this as a rejected call with the same message; the test reads it
      // from the rejection of run.
      if (tag === "fail") throw new Error("Refused")
      return { tag, payload }
    },
    onConsole: (line) => lines.push(line),
  })

test("a script calls its host, with bytes and failures intact, and is heard", async () => {
  const lines: Array<object> = []
  const host = await openHost(lines)
  // The comma makes one expression: the warning is logged first, and the value is the promise of
  // the call, whose outcome becomes the answer. The bytes 0 and 255 are the two ends of what a
  // byte can hold.
  const answer = await host.run(
    `(console.warn("Careful", 1), __vesk.call("echo", { bytes: new Uint8Array([0, 255]) }))`,
  )
  expect(answer).toEqual({ tag: "echo", payload: { bytes: new Uint8Array([0, 255]) } })
  await expect(host.run(`__vesk.call("fail")`)).rejects.toThrow("Refused")
  expect(lines).toEqual([{ level: "warning", message: "Careful 1" }])
})

test("a script has a window, a document, and as many statements as it likes", async () => {
  const host = await openHost()
  // The value of the last statement is the answer. The canvas has two pixels and only the left one
  // is filled, so the data is opaque black, 0 0 0 255, followed by a transparent pixel, 0 0 0 0.
  const drawn = await host.run(`
    const canvas = Object.assign(document.createElement("canvas"), { width: 2, height: 1 })
    document.body.append(canvas)
    canvas.getContext("2d").fillRect(0, 0, 1, 1)
    canvas.getContext("2d").getImageData(0, 0, 2, 1).data
  `)
  expect(drawn).toEqual(new Uint8Array([0, 0, 0, 255, 0, 0, 0, 0]))
  expect(await host.run(`window === globalThis && document.visibilityState`)).toBe("visible")
  // Code that doesn't parse has to reject too, rather than answer with nothing.
  await expect(host.run(`let let`)).rejects.toThrow("SyntaxError")
})

/** Hears of whatever leaves a document, even if it is only a connection without a word. */
const listen = async () => {
  const heard: Array<string> = []
  // The entry is made on connecting, before any data, so a preconnect that sends no request still
  // counts.
  const connections = createServer((socket) => {
    heard.push("a connection")
    // Keeps the start of the request line: "GET /fetch HTTP/1.1" is noted as "GET /fetch", which
    // tells which way got through. The error handler keeps a connection that is reset from ending
    // the test run.
    socket.on("data", (data) => heard.push(String(data).split(" HTTP")[0] ?? "")).on("error", () => {})
  }).listen(0, "127.0.0.1")
  const packets = createSocket("udp4", () => heard.push("a packet"))
  packets.bind(0, "127.0.0.1")
  // Port 0 lets the system choose, so the ports can be read only once both are listening.
  await Promise.all([once(connections, "listening"), once(packets, "listening")])
  return { heard, tcp: (connections.address() as AddressInfo).port, udp: packets.address().port }
}

test("a script has no way to the network", async () => {
  const { heard, tcp, udp } = await listen()
  // Gives a quoted string literal, ready to be put into code. Each way has its own path, so that a
  // request can be traced to it.
  const to = (path: string, scheme = "http") => JSON.stringify(`${scheme}://127.0.0.1:${tcp}/${path}`)
  const element = (name: string, attributes: string) =>
    `document.head.append(Object.assign(document.createElement("${name}"), { ${attributes} }))`
  // This is code inside code: the whole fetch is quoted once more, to become the text of the
  // worker's blob.
  const fetching = JSON.stringify(`fetch(${to("worker")}, { mode: "no-cors" })`)
  // The order matters in one place: the way that uses frames[1] counts on the iframe that an
  // earlier way has added, which is frames[0].
  const ways = [
    `fetch(${to("fetch")}, { mode: "no-cors" }).catch(() => {})`,
    `import(${to("module")}).catch(() => {})`,
    `new WebSocket(${to("socket", "ws")})`,
    `new EventSource(${to("events")})`,
    `navigator.sendBeacon(${to("beacon")}, "secret")`,
    `new Worker(URL.createObjectURL(new Blob([${fetching}])))`,
    `open(${to("window")})`,
    element("img", `src: ${to("picture")}`),
    element("iframe", `src: ${to("frame")}`),
    element("link", `rel: "stylesheet", href: ${to("style")}`),
    element("link", `rel: "preconnect", href: ${to("hint")}`),
    element("script", `type: "speculationrules", text: '{ "prefetch": [{ "urls": [${to("rule")}] }] }'`),
    `${element("iframe", "")}; frames[1].document.head.innerHTML = '<link rel="preconnect" href=${to("inner")}>'`,
    `const call = new RTCPeerConnection({ iceServers: [{ urls: "stun:127.0.0.1:${udp}" }] })
    call.createDataChannel("out")
    call.createOffer().then((offer) => call.setLocalDescription(offer))`,
    `${element("form", `action: ${to("form")}, method: "post"`)}; document.forms[0].submit()`,
  ]
  const host = await openHost()
  // Some are refused with an error, others without a word.
  for (const way of ways) await host.run(`try { ${way} } catch {}; 1`)
  // The answer may be lost with the document. What Chromium shows in its place has a way, and so runs no more scripts.
  await host.run(`location = ${to("departure")}`).catch(() => {})
  // A host that lost its document rejects, which the catch turns into "gone". Until then the
  // script still answers and the question is asked again.
  await eventually(() => host.run("1").catch(() => "gone"), "gone")
  // Connections may come late, and an empty list means something only after they had time to
  // arrive.
  await wait(2_000)
  expect(heard).toEqual([])
})

test("closing a host ends a script that never would", async () => {
  const host = await openHost()
  // Not awaited, as it would never settle by itself. The catch is attached at once, so the
  // rejection that closing causes is already handled.
  const endless = host.run("(() => { for (;;); })()").catch(() => "ended")
  host.close()
  expect(await endless).toBe("ended")
  // A new host still answers, so the endless script took nothing down with it.
  expect(await (await openHost()).run("1 + 1")).toBe(2)
})

test("an offscreen page is drawn at its own size, keeps its pace and asks the user nothing", async () => {
  // This handler would answer "Asked". The null that prompt() gives further down shows that the
  // offscreen page doesn't get that far.
  pages.dialogHandler = async () => "Asked"
  const offscreen = pages.create("persist:test")
  offscreen.view.drawOffscreen(1400, 2000)
  await offscreen.load(withBody(`<body style="background: blue">`))
  await run("count = 0; (function draw() { count++; requestAnimationFrame(draw) })()", offscreen)
  // The counter grows by one for each animation frame, so passing 60 takes a page that goes on
  // being drawn though no window shows it.
  await eventually(() => run("count > 60", offscreen), true)
  expect(await run(`[innerWidth, document.visibilityState, prompt()]`, offscreen)).toEqual([1400, "visible", null])
  const picture = sharp(await capturePng(offscreen))
  const [{ width, height }, { dominant }] = await Promise.all([picture.metadata(), picture.stats()])
  // The dominant colour is taken from a coarse histogram and needn't be exactly 0 0 255, hence the
  // limits for blue and red.
  expect([width, height, dominant.b > 200, dominant.r < 50]).toEqual([1400, 2000, true, true])
})
