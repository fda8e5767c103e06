/*
 * Starts a local HTTP or HTTPS server whose paths each show one awkward behaviour, such as a
 * download that breaks off, a body without end, a demand for a password or plain silence.
 * startServer notes each request except the favicon's and then looks its path up in answers. The
 * slow file is handled outside that table because it shares the list of unfinished responses with
 * finish. Whoever starts the server has to close it.
 */
import { once } from "node:events"
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from "node:http"
import { createServer as createSecureServer } from "node:https"
import type { AddressInfo } from "node:net"

const PAGE = `<!doctype html><title>Site</title><a id="mail" href="mailto:someone@example.com">Write</a>`
const SIZE = 200_000

const readBody = async (request: IncomingMessage): Promise<string> => {
  let text = ""
  for await (const chunk of request) text += chunk
  return text
}

/**
 * Sends the head only. The caller writes the body, which must have exactly size bytes unless the
 * download is meant to break off.
 */
const sendFile = (response: ServerResponse, name: string, size: number): void => {
  response.writeHead(200, {
    "content-type": "application/octet-stream",
    "content-disposition": `attachment; filename="${name}"`,
    "content-length": size,
  })
}

/** Runs in a document and in every kind of worker. */
const NOTIFYING = `
  const first = Notification.permission
  const notify = () => globalThis.registration
    ? registration.showNotification("Hello").then(() => registration.getNotifications()).then(([one]) => one && "shown")
    : new Promise((resolve, onerror) => Object.assign(new Notification("Hello"), { onshow: () => resolve("shown"), onerror }))
  const report = async (notifies) => {
    if (!notifies) return Notification.permission
    const { state } = await navigator.permissions.query({ name: "notifications" })
    return [first, Notification.permission, state, await notify().catch(() => "refused")].join(" ")
  }
  onmessage = async ({ data, ports }) => ports[0].postMessage(await report(data))
  onnotificationclick = (click) => click.waitUntil(clients.openWindow("/opened"))
  onconnect = ({ ports }) => { ports[0].onmessage = onmessage }
  let workers
  everywhere = async (notifies) => {
    await navigator.serviceWorker.register("/notifying.js")
    const { active } = await navigator.serviceWorker.ready
    workers ??= [new Worker("/notifying.js"), new SharedWorker("/notifying.js").port, active]
    const ask = (worker) => new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = ({ data }) => resolve(data)
      worker.postMessage(notifies, [port2])
    })
    return Promise.all([report(notifies), ...workers.map(ask)])
  }`

/** What each path does; everything else is a small page. */
const answers: Record<string, (request: IncomingMessage, response: ServerResponse) => unknown> = {
  "/echo": async (request, response) =>
    response.end(JSON.stringify({ method: request.method, headers: request.headers, body: await readBody(request) })),
  "/login": (_, response) =>
    response.setHeader("set-cookie", ["session=hidden; HttpOnly; Max-Age=1000", "seen=1; Max-Age=1000"]).end(PAGE),
  "/redirect": (_, response) => response.writeHead(302, { location: "/echo" }).end(),
  "/to": ({ url = "" }, response) => response.writeHead(302, { location: url.slice("/to?".length) }).end(),
  "/endless": (_, response) => {
    // One write exceeds the response's buffer limit, so a drain event follows once it has gone out
    // and triggers the next. The first call starts this cycle, and memory stays bounded however
    // long it runs.
    const send = () => response.write(Buffer.alloc(SIZE))
    response.on("drain", send)
    send()
  },
  "/stops-halfway": ({ headers }, response) => {
    // A range means the browser is trying to go on with the half it kept; cutting the connection
    // makes that attempt fail too.
    if (headers.range) return response.destroy()
    // With these Chromium keeps what it has, to go on later.
    response.setHeader("etag", '"half"').setHeader("accept-ranges", "bytes")
    sendFile(response, "half.bin", SIZE)
    // 100,000 of the announced 200,000 bytes, so the browser can tell that the file is incomplete.
    response.write(Buffer.alloc(SIZE / 2))
    // Destroying at once could drop what is still buffered; the short wait lets the first half
    // arrive.
    setTimeout(() => response.destroy(), 20)
  },
  "/file": (_, response) => {
    // The announced size has to equal the body's length, 5 for "hello" here and 4 for "exit"
    // below.
    sendFile(response, "report.txt", 5)
    response.end("hello")
  },
  "/program": (_, response) => {
    sendFile(response, "setup.sh", 4)
    response.end("exit")
  },
  "/members": ({ headers }, response) => {
    // Basic credentials are the base64 of name and password joined by a colon. Anything else gets
    // a 401 whose body is still readable, so a page can be shown when the question is turned down.
    const isKnown = headers.authorization === `Basic ${Buffer.from("ada:secret").toString("base64")}`
    if (!isKnown) response.writeHead(401, { "www-authenticate": 'Basic realm="Members"' })
    response.end(isKnown ? "Welcome" : "Strangers see this")
  },
  "/notifying": (_, response) => response.end(`<script>${NOTIFYING}</script>`),
  "/notifying.js": (_, response) => response.setHeader("content-type", "text/javascript").end(NOTIFYING),
  "/intranet": (_, response) => response.writeHead(401, { "www-authenticate": "NTLM" }).end(),
  "/never": () => {},
  "/cached": (_, response) => response.setHeader("cache-control", "max-age=1000").end("kept"),
}

export interface MisbehavingServer {
  readonly origin: string
  /** Method and path of every request, in order. */
  readonly requests: ReadonlyArray<string>
  /** Sends the second half of every "/slow-file" that has been asked for. */
  readonly finish: () => void
  /**
   * Also cuts requests that are still open, so it works while "/never" or "/endless" is being
   * loaded.
   */
  readonly close: () => void
}

export const startServer = async (certificate?: { key: string; cert: string }): Promise<MisbehavingServer> => {
  const requests: Array<string> = []
  const unfinished: Array<ServerResponse> = []
  // Sends the first 100,000 bytes and keeps the response for finish, so a test decides how long
  // the download lasts.
  const begin = (_: IncomingMessage, response: ServerResponse) => {
    sendFile(response, "slow.bin", SIZE)
    response.write(Buffer.alloc(SIZE / 2))
    unfinished.push(response)
  }
  const answer: RequestListener = (request, response) => {
    // Without the query "/to?/echo" is found as "/to", while its handler reads the full url and
    // redirects to "/echo".
    const path = request.url?.split("?")[0] ?? ""
    // Browsers ask for this by themselves, at no fixed moment; noting it would spoil comparisons
    // with requests.
    if (path === "/favicon.ico") return void response.writeHead(404).end()
    requests.push(`${request.method} ${path}`)
    // A default that handlers may replace: sendFile's head, for one, puts its own type in its
    // place.
    response.setHeader("content-type", "text/html")
    const run = path === "/slow-file" ? begin : answers[path]
    if (run) run(request, response)
    else response.writeHead(path === "/missing" ? 404 : 200).end(PAGE)
  }
  const server = certificate ? createSecureServer(certificate, answer) : createServer(answer)
  await once(server.listen(0, "127.0.0.1"), "listening")
  const { port } = server.address() as AddressInfo
  return {
    origin: `${certificate ? "https" : "http"}://127.0.0.1:${port}`,
    requests,
    finish: () => {
      // splice empties the list as it hands it over, so a second call does not end the same
      // responses again.
      for (const response of unfinished.splice(0)) response.end(Buffer.alloc(SIZE / 2))
    },
    close: () => {
      server.close()
      server.closeAllConnections()
    },
  }
}
