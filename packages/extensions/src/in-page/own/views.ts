import { answering, type Call } from "../calls.ts"

interface Context {
  readonly contextType: string
  readonly documentUrl?: string
}

type Values = Readonly<Record<string, unknown>>
type ContextsIn = (filter: Values) => Promise<ReadonlyArray<Context>>

/** Each key of a filter lists what the property may be. */
const isWanted = (context: Context, filter: Values): boolean =>
  Object.entries(filter).every(([name, wanted]) => {
    const value = (context as unknown as Values)[name.replace(/s$/, "")]
    return (
      wanted === undefined || wanted === null || (Array.isArray(wanted) ? wanted.includes(value) : wanted === value)
    )
  })

/** To Chromium, what stands at a button or in a tab of ours is a frame in some tab of its own. */
export const placedContexts = (contextsIn: ContextsIn, call: Call) =>
  answering(async (filter: Values = {}) => {
    const places = [...((await call("views.places", [])) as ReadonlyArray<Context>)]
    const contexts = (await contextsIn({})).map((context) => {
      const at = context.contextType === "TAB" ? places.findIndex((one) => one.documentUrl === context.documentUrl) : -1
      return at < 0 ? context : { ...context, ...places.splice(at, 1)[0] }
    })
    return contexts.filter((context) => isWanted(context, filter))
  })

/** The main process names these frames, which stand side by side in the window. */
export const viewsOf = ({ type = "" }: { readonly type?: string } = {}): ReadonlyArray<Window> =>
  Array.from({ length: top?.length ?? 0 }, (_, at) => top?.[at] as Window).filter((view) => {
    try {
      const [, kind] = /^ferrune-(popup|page)-\d/.exec(view.name) ?? []
      return kind !== undefined && (type === "" || type === (kind === "page" ? "tab" : kind))
    } catch {
      // That of another extension.
      return false
    }
  })
