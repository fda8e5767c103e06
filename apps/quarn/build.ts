/*
 * Builds the pages listed below, each as one HTML document with script and style inlined, and a
 * PNG icon beside it. Pages are built concurrently, and within a page the bundling and the drawing
 * of the icon run side by side. Every result passes through `replaceFile`, which needs the output
 * folder to be there already.
 */
import { mkdir, rename, writeFile } from "node:fs/promises"
import { join, relative } from "node:path"
import sharp from "sharp"
import { bundlePage } from "./bundle-page.ts"

const look = join(import.meta.dirname, "..", "..", "packages", "interface", "src", "look")
const outDir = join(import.meta.dirname, "..", "ui", "dist", "ferrune", "quarn")

const ICON_SIZE = 256

const pages = [
  { id: "tools", icon: "outils" },
  { id: "manage", icon: "dashboard" },
  { id: "caisse", icon: "pos" },
]

/** The browser may be serving these files. */
const replaceFile = async (name: string, content: string | Buffer): Promise<void> => {
  const path = join(outDir, name)
  // The process id keeps two builds that run at once out of each other's half-written file.
  // Renaming within one folder then swaps the whole file in, so a reader gets the old page or the
  // new one, never a part.
  await writeFile(`${path}.${process.pid}`, content)
  await rename(`${path}.${process.pid}`, path)
}

const buildPage = async ({ id, icon }: (typeof pages)[number]): Promise<void> => {
  const [{ script, style }, picture] = await Promise.all([
    bundlePage(id),
    sharp(join(look, "ferrune", `${icon}.svg`), { density: 300 })
      .resize(ICON_SIZE)
      .png()
      .toBuffer(),
  ])
  const document = `<!doctype html>
<html lang="fr" class="theme">
<head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Ferrune · Quarn ${id}</title><style>${style}</style></head>
<body><div id="root"></div><script>${script}</script></body>
</html>
`
  await Promise.all([replaceFile(`${id}.html`, document), replaceFile(`${id}.png`, picture)])
}

const start = performance.now()
await mkdir(outDir, { recursive: true })
await Promise.all(pages.map(buildPage))
console.log(`Built ${relative(process.cwd(), outDir)} in ${Math.round(performance.now() - start)} ms`)
