// biome-ignore-all lint/style/noRestrictedImports: this looks at the interface from outside; it is no part of it
import { parseArgs } from "node:util"
import { type PreviewPage, withPreviewPage } from "./browser.ts"
import { servePreview } from "./serve.ts"

const HELP = `Takes pictures of the interface without the main process.

  node apps/ui/preview/picture.ts <file.png> [query] [--size 1440x900] [--scale 1] [--do <step>]…

query   state=day|empty|new-tab|many|split|problem|crashed|waking|private|busy|additions|side-panel
        overlay=Palette|SiteControls|Boost|ThemeEditor|EditProfile|NewMenu|Menu|Downloads|AllDownloads|Archive|Shortcuts|
                Feedback|Settings|Appearance|Find|Peek|PermissionPrompt|SignIn|SplitDrop|Toast|Zoomed
        theme=vesk|graphite|paper|sky|ocean|moss|rose|dusk|sunset|aurora   dark
        address=Sidebar|TopBar|Unified   buttons=System|FullScreen|Windows|Hidden   sidebar=260   no-sidebar
        view=kit   view=mod&id=…&command=…   view=little&id=…
        joined by &, e.g. "state=split&theme=moss&dark"

steps   click <selector>    doubleclick <selector>    rightclick <selector>    middleclick <selector>
        hover <selector>    drag <selector> -> <selector or dx,dy>    wheel <selector> dx,dy    type <text>    key Control+k
        wait <ms>    picture <file.png>    run <script in the preview page, e.g. preview.change({ toast: null })>

Each step prints the commands that the interface sent.`

/**
 * Gets everything after the step's name as one string and takes it apart itself. `perform` awaits
 * the promise before it goes on.
 */
type Step = (page: PreviewPage, argument: string) => Promise<unknown>

/**
 * `Partial` makes a lookup by a free name possibly undefined, so the compiler holds `perform` to
 * its check.
 */
const steps: Readonly<Partial<Record<string, Step>>> = {
  click: (page, selector) => page.click(selector),
  doubleclick: (page, selector) => page.click(selector, "left", 2),
  rightclick: (page, selector) => page.click(selector, "right"),
  middleclick: (page, selector) => page.click(selector, "middle"),
  hover: (page, selector) => page.hover(selector),
  drag: (page, argument) => {
    const [from = "", to = ""] = argument.split(" -> ")
    // `.tab -> 0,120` gives the offset x 0, y 120. A target that is not exactly two whole numbers
    // with a comma between them is passed on as a selector.
    const [, x, y] = /^(-?\d+),(-?\d+)$/.exec(to) ?? []
    return page.drag(from, x === undefined ? to : { x: Number(x), y: Number(y) })
  },
  wheel: (page, argument) => {
    // The first group is greedy and ends at the space before the numbers, so a selector may hold
    // spaces: `.list .row 0,300` gives `.list .row`, 0 and 300.
    const [, selector = "", x, y] = /^(.*) (-?\d+),(-?\d+)$/.exec(argument) ?? []
    return page.wheel(selector, Number(x), Number(y))
  },
  type: (page, text) => page.type(text),
  key: (page, chord) => page.key(chord),
  wait: (page, millis) => page.settle(Number(millis)),
  picture: (page, path) => page.picture(path),
  run: async (page, script) => console.log(await page.evaluate(script)),
}

const perform = async (page: PreviewPage, line: string): Promise<void> => {
  // Only the first word is the name. The argument is cut off by length, so its own spaces survive:
  // `type new tab` types "new tab".
  const [name = ""] = line.split(" ", 1)
  const step = steps[name]
  if (step === undefined) throw new Error(`There is no step "${name}"; there are ${Object.keys(steps).join(", ")}`)
  await step(page, line.slice(name.length + 1))
  // The pause gives the interface time to react before its commands are read.
  await page.settle(150)
  for (const command of await page.sent()) console.log(`${line}  ⇒  ${JSON.stringify(command)}`)
}

/**
 * `multiple` collects the `--do` options in the order given, which is also the order they are
 * performed in.
 */
const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    size: { type: "string", default: "1440x900" },
    scale: { type: "string", default: "1" },
    do: { type: "string", multiple: true, default: [] },
    help: { type: "boolean", default: false },
  },
})

const [file, query = ""] = positionals
if (values.help || file === undefined) {
  console.log(HELP)
} else {
  // A missing part takes its default: `--size 1280` means 1280 by 900.
  const [width = 1440, height = 900] = values.size.split("x").map(Number)
  const preview = await servePreview()
  try {
    await withPreviewPage(
      `${preview.address}?${query}`,
      { width, height, scale: Number(values.scale) },
      async (page) => {
        // Steps run one after another, since each starts from the page that the one before left.
        // If one throws, the final picture is not taken, but the server is still closed.
        for (const line of values.do) await perform(page, line)
        await page.settle()
        await page.picture(file)
        for (const problem of page.problems) console.error(problem)
      },
    )
  } finally {
    await preview.close()
  }
}
