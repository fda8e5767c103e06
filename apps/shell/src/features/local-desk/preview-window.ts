import type { Bounds, Engine, View } from "@ferrune/engine"
import { Effect } from "effect"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { validPort } from "./port.ts"

const WIDTHS = [1280, 768, 390]
const GAP = 8
const ALL_WIDTHS = WIDTHS.reduce((sum, width) => sum + width, 0)
const ALL_GAPS = GAP * (WIDTHS.length + 1)

export interface PreviewOptions {
  readonly engine: Pick<Engine["Service"], "createConfinedView">
  readonly windows: Pick<TitledWindows, "show">
}

/** Lays the panes beside each other, each scaled to its share of the window. */
const arrange = (panes: ReadonlyArray<View>, { y, width, height }: Bounds): void => {
  if (width === 0 || height <= 0) return
  const scale = (width - ALL_GAPS) / ALL_WIDTHS
  let x = GAP
  panes.forEach((pane, index) => {
    const full = WIDTHS[index] ?? 0
    const shown = Math.round(full * scale)
    pane.setBounds({ x, y, width: shown, height: height - GAP })
    pane.page.setZoom(shown / full)
    x += shown + GAP
  })
}

/** Shows a development server of this machine in three widths at once, in a window that reaches nothing else. */
export const makePreviews = ({ engine, windows }: PreviewOptions) =>
  Effect.fnUntraced(function* (port: string) {
    if (!validPort(port)) return yield* Effect.fail(new Error("Invalid port"))
    const host = `127.0.0.1:${port}`
    yield* windows.show({
      title: `Ferrune · Zint     ${WIDTHS.map((width) => `${width} px`).join("   /   ")}`,
      size: { width: 1550, height: 840 },
      minimumSize: { width: 850, height: 450 },
      pages: () => Effect.forEach(WIDTHS, () => engine.createConfinedView(host)),
      url: `http://${host}/`,
      arrange,
    })
  })
