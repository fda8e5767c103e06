// biome-ignore-all lint/style/noRestrictedImports: this serves the interface; it is no part of it
import { readFile, rm } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { dirname, extname, join, normalize } from "node:path"
import { fileURLToPath } from "node:url"
import { build } from "esbuild"
import { buildInterface } from "../build.ts"

const folder = dirname(fileURLToPath(import.meta.url))

const TYPES: Readonly<Partial<Record<string, string>>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript",
  ".css": "text/css",
  ".svg": "image/svg+xml",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
}

// What the isolated app enforces on every document, so that a breach shows here already.
const POLICY = "script-src 'self'; object-src 'none'; base-uri 'none'; require-trusted-types-for 'script'"

/**
 * Maps a request path to a file: the host page and the samples lie beside this module, the rest in
 * the build's folder. A file that can't be read rejects, which the server answers with 404.
 */
const read = async (root: string, path: string): Promise<Buffer> => {
  if (path === "/") return readFile(join(folder, "host.html"))
  // Must come before the general case, since the build's folder has a `preview` directory too.
  // "/preview/sample/sites.svg" becomes "/sample/sites.svg" here.
  if (path.startsWith("/preview/sample/")) return readFile(join(folder, path.slice("/preview".length)))
  if (path !== "/index.html" && path !== "/kit.html") return readFile(join(root, path))
  const page = await readFile(join(root, "index.html"), "utf8")
  // A string pattern replaces the first match alone, which puts the bridge ahead of the page's own
  // first script.
  const bridged = page.replace("<script", '<script src="/preview/bridge.js"></script>\n    <script')
  return Buffer.from(path === "/kit.html" ? bridged.replace("./entry.js", "./preview/kit.js") : bridged)
}

export type Preview = { readonly address: string; readonly close: () => Promise<void> }

/**
 * Port 0 lets the system pick a free one; `address` then tells which.
 */
export type PreviewOptions = { readonly port?: number; readonly watch?: boolean }

/** Builds the interface into a folder of its own and serves it to this machine alone. */
export const servePreview = async ({ port = 0, watch = false }: PreviewOptions = {}): Promise<Preview> => {
  // The process id keeps previews that run side by side out of each other's files.
  const root = join(folder, "dist", String(process.pid))
  const endBuilding = await buildInterface({ outDir: root, watch })
  // Built once: `watch` reaches `buildInterface` alone, so a change to these three needs a
  // restart.
  await build({
    entryPoints: ["host.ts", "bridge.ts", "kit.tsx"].map((name) => join(folder, name)),
    outdir: join(root, "preview"),
    bundle: true,
    format: "esm",
    target: "chrome152",
    logLevel: "warning",
  })
  const server = createServer(async (request, response) => {
    // Drops the query, so "/?state=day" reads the same file as "/".
    const path = normalize(new URL(request.url ?? "/", "http://localhost").pathname)
    try {
      const body = await read(root, path)
      const type = TYPES[extname(path)] ?? "text/html; charset=utf-8"
      response.writeHead(200, { "content-type": type, "content-security-policy": POLICY, "cache-control": "no-store" })
      response.end(body)
    } catch {
      response.writeHead(404).end()
    }
  })
  // The port is known only once the server listens.
  await new Promise<void>((listening) => server.listen(port, "127.0.0.1", listening))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}/`,
    // Open connections go first, because `server.close` waits for them. Building ends before the
    // folder is deleted.
    close: async () => {
      server.closeAllConnections()
      await new Promise((closed) => server.close(closed))
      await endBuilding()
      await rm(root, { recursive: true, force: true })
    },
  }
}

if (import.meta.main) {
  const preview = await servePreview({ port: Number(process.argv[2] ?? 0), watch: true })
  console.log(`${preview.address}?state=day&theme=sunset&dark&overlay=Palette`)
  // `once` leaves a second Ctrl+C to end the process without waiting for the clean-up.
  process.once("SIGINT", () => preview.close().then(() => process.exit()))
}
