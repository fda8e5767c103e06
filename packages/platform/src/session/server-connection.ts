/*
 * Opens a TLS connection to the host and port of an address, through an HTTP proxy where the
 * environment names one. `proxyFor` decides whether a proxy applies, `tunnelTo` has it open a
 * tunnel, and the TLS handshake then runs over that socket. Without a proxy `connect` opens its
 * own.
 */
import { once } from "node:events"
import { request } from "node:http"
import { isIP, type Socket } from "node:net"
import { connect, type TLSSocket } from "node:tls"

const PROXY_ANSWERS_MS = 10_000

const variable = (name: string): string => process.env[name] || process.env[name.toUpperCase()] || ""

const isLocal = (host: string): boolean => /(^|\.)localhost$/.test(host) || /^(127\.|::1$)/.test(host)

/** The proxy that Chromium takes to a secure server, where the environment names one. */
const proxyFor = (host: string): URL | undefined => {
  const proxy = variable("https_proxy") || variable("all_proxy")
  const spared = variable("no_proxy")
    .split(/[\s,]+/)
    .map((name) => name.replace(/^\*?\./, ""))
  if (proxy === "" || isLocal(host)) return undefined
  if (spared.some((name) => name === "*" || (name !== "" && `.${host}`.endsWith(`.${name}`)))) return undefined
  const address = URL.parse(proxy.includes("://") ? proxy : `http://${proxy}`)
  return address?.protocol === "http:" ? address : undefined
}

const tunnelTo = async (target: string, { hostname, port, username, password }: URL): Promise<Socket> => {
  const login = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`).toString("base64")
  const headers = { host: target, ...(username ? { "proxy-authorization": `Basic ${login}` } : {}) }
  const asked = request({ host: hostname, port: port || 80, method: "CONNECT", path: target, headers }).end()
  asked.setTimeout(PROXY_ANSWERS_MS, () => asked.destroy(new Error("The proxy did not answer")))
  // `once` rejects when the request emits an error, so the timeout's `destroy` ends this wait too.
  const [{ statusCode }, socket] = (await once(asked, "connect")) as [{ statusCode: number }, Socket]
  if (statusCode === 200) return socket
  socket.destroy()
  throw new Error(`The proxy answered ${statusCode}`)
}

/** A connection to the server that Chromium reaches under this address, whatever its certificate says. */
export const connectToServer = async ({ hostname, port }: URL): Promise<TLSSocket> => {
  // `URL` keeps the brackets of an IPv6 host, which `isIP` would not recognise; the tunnel's
  // target needs them, so it takes `hostname`.
  const host = hostname.replace(/^\[|\]$/g, "")
  const proxy = proxyFor(host)
  const socket = proxy && (await tunnelTo(`${hostname}:${port || 443}`, proxy))
  return connect({
    // Chromium looks these names up nowhere, and the system may not know them.
    host: host.endsWith(".localhost") ? "localhost" : host,
    port: Number(port || 443),
    rejectUnauthorized: false,
    ...(socket ? { socket } : {}),
    ...(isIP(host) ? {} : { servername: host }),
  })
}
