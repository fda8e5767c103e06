import { splitAction } from "../dispatcher.ts"
import type { TrainingApi } from "./boot-training-till.ts"
import type { VirtualNode } from "./virtual-node.ts"

export type DemoKind = "alimentaire" | "restaurant"

/** The demos that the till's own links lead to. */
export const DEMO_LINKS: ReadonlyMap<string, DemoKind> = new Map([
  ["/app/pos?shop=shop_parvis", "alimentaire"],
  ["/app/pos?shop=shop_comptoir", "restaurant"],
])

const ALWAYS = new Set(
  [
    "brand cash-ok cashq cat cov covers-open cust-add cust-vat custom disc discount floormode floorreset floorstatus",
    "fmx-add fmx-c fmx-o fmx-q isel line line-hold line-save line-void modadd modopt padk payrm pickvar prod qdec qinc",
    "quick receipt-new rename rename-save seat sec sheet shop-close shopmenu split splitn staff-skip step tip tip-ok",
    "tomenu-mobile topay toticket-mobile settle",
  ].flatMap((verbs) => verbs.split(" ")),
)

type Condition = (api: TrainingApi, argument: string) => boolean

const hasLines = (api: TrainingApi): boolean => (api.cur()?.lines.length ?? 0) > 0

const isFree = (api: TrainingApi, tableId: string): boolean =>
  (api.state().tables[tableId]?.status ?? "free") === "free"

const TABS: Readonly<Record<string, (api: TrainingApi) => boolean>> = {
  pay: (api) => hasLines(api) && api.view() !== "pay",
  order: (api) => api.cur() !== null,
  floor: (api) => !hasLines(api),
}

const SOMETIMES: Readonly<Record<string, Condition>> = {
  voidticket: hasLines,
  conn: (api) => !hasLines(api),
  back: (api) => !hasLines(api),
  pm: (_, method) => method === "cash",
  table: (api, tableId) => !hasLines(api) && isFree(api, tableId),
  tab: (api, view) => (Object.hasOwn(TABS, view) ? TABS[view]?.(api) === true : false),
}

/** Whether the simulation can do what this control asks for. */
export const TrainingActionGate = (node: VirtualNode, api: TrainingApi): boolean => {
  if (node.disabled) return false
  const address = node.getAttribute("href")
  if (address !== null) return DEMO_LINKS.has(address) && !hasLines(api)
  const action = node.getAttribute("data-act") ?? ""
  if (api.sheet()?.kind === "staffpin") return action === "staff-skip" || action === "sheet:close"
  const [verb, argument] = splitAction(action)
  if (ALWAYS.has(verb)) return true
  return Object.hasOwn(SOMETIMES, verb) && SOMETIMES[verb]?.(api, argument) === true
}
