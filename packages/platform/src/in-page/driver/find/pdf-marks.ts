import type { Marked } from "../../../shared/found-text.ts"

/** The part of Chromium's viewer that speaks to what draws the file. */
interface Plugin {
  readonly selectAll: () => void
  readonly getSelectedText: () => Promise<{ readonly selectedText: string }>
  readonly setPresentationMode: (isOn: boolean) => void
  /** Marks the first place that fits each, and scrolls to the first of those. */
  readonly highlightTextFragments: (fragments: ReadonlyArray<string>) => void
}

interface Viewer extends Element {
  readonly pluginController_: Plugin
  readonly loadProgress_: number
}

/** Runs in the viewer's own world. It can't be asked to search, but gives its text and shows a place that is quoted to it. */
const makePdfMarks = () => {
  const CONTEXT = 120
  let plugin: Plugin
  let text: string | undefined
  let matches: ReadonlyArray<RegExpExecArray> = []

  const isLoaded = (): boolean => {
    const viewer = document.querySelector<Viewer>("pdf-viewer")
    if (viewer?.loadProgress_ !== 100) return false
    plugin = viewer.pluginController_
    return true
  }

  const readText = async (): Promise<string> => {
    plugin.selectAll()
    const read = plugin.getSelectedText()
    // Nothing else takes a selection back.
    for (const isOn of [true, false]) plugin.setPresentationMode(isOn)
    return (await read).selectedText
  }

  const quote = (before: string, found: string, after: string): string => {
    const encode = (part: string) =>
      encodeURIComponent(part.toWellFormed().replace(/\s+/g, " ").trim()).replaceAll("-", "%2D")
    const [prefix, suffix] = [encode(before), encode(after)]
    return `${prefix && `${prefix}-,`}${encode(found)}${suffix && `,-${suffix}`}`
  }

  return {
    mark: async (wanted: string): Promise<Marked> => {
      if (!isLoaded()) return { count: 0, ahead: 0 }
      text ??= await readText()
      const words = wanted.trim().split(/\s+/)
      const pattern = words.map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")).join("\\s+")
      matches = pattern === "" ? [] : [...text.matchAll(new RegExp(pattern, "giu"))]
      plugin.highlightTextFragments([])
      return { count: matches.length, ahead: 0 }
    },
    show: async (nth: number): Promise<void> => {
      const match = matches[nth]
      if (match === undefined) return
      const { 0: found, index, input: whole } = match
      const before = whole.slice(Math.max(0, index - CONTEXT), index)
      const after = whole.slice(index + found.length, index + found.length + CONTEXT)
      const [start, end] = [before.replace(/.*\n/s, ""), after.replace(/\n.*/s, "")]
      const line = quote(start, found, end)
      // Each quote is looked for in the whole file. One that runs over the end of a page fits nowhere, and the text
      // doesn't tell where pages end.
      const isFirst = whole.indexOf(start + found + end) === index - start.length
      plugin.highlightTextFragments(isFirst ? [line] : [quote(before, found, end), quote(start, found, after), line])
      // It answers in turn: what is typed meanwhile is searched once, not letter by letter.
      await plugin.getSelectedText()
    },
    clear: (): void => plugin?.highlightTextFragments([]),
    /** Nothing before it has loaded. */
    read: async (): Promise<string | undefined> => {
      if (!isLoaded()) return undefined
      text ??= await readText()
      return text
    },
  }
}

Object.assign(globalThis, { ferruneMarks: makePdfMarks() })
