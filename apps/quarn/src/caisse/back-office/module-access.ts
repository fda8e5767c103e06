/*
 * Decides whether a staff member may modify, only read or not see a page of the back office. An
 * address is reduced to a path, the path to a module, and the module is looked up in the role's
 * table. Where no rule applies, the answer is "modify".
 */
import type { ModuleAccess, ModuleRules } from "../records/boot.ts"
import type { Till } from "../till.ts"

const MANAGER = "Gérant"
const KNOWN_ROLES = ["Manager", "Caissier", "Serveur", "Lecture seule", "Agent d'accueil", "Cuisine"]

/** The path as the rules know it: without its query, nor the workspace that some addresses name. */
const pathOf = (address: string): string =>
  (address.split("?")[0] ?? "").replace(/^\/app\/s\/[\w-]{1,64}(?=\/|$)/, "/app")

/**
 * The longest matching address wins, so "/app/pos/stock" beats "/app/pos" for
 * "/app/pos/stock/inventaire". The added slash keeps "/app/pos/stocks" out.
 */
const moduleOf = ({ hrefs = {} }: ModuleRules, address: string): string | undefined => {
  const path = pathOf(address)
  const prefixes = Object.keys(hrefs).filter((prefix) => path === prefix || path.startsWith(`${prefix}/`))
  const longest = prefixes.reduce<string | undefined>(
    (best, prefix) => (best === undefined || prefix.length > best.length ? prefix : best),
    undefined,
  )
  return longest === undefined ? undefined : hrefs[longest]
}

/**
 * A role with its own table is judged by that alone. Others lose a module only if they are unknown
 * and some table mentions it.
 */
const accessOf = ({ roles = {} }: ModuleRules, role: string, module: string): ModuleAccess => {
  const own = Object.hasOwn(roles, role) ? roles[role] : undefined
  if (own !== undefined) return own[module] ?? "modify"
  const isRuled = Object.values(roles).some((table) => Object.hasOwn(table, module))
  return isRuled && !KNOWN_ROLES.includes(role) ? "hidden" : "modify"
}

/** What the staff member at the till may do on a page of the back office. */
export const moduleAccess = ({ settings, state }: Pick<Till, "settings" | "state">, address: string): ModuleAccess => {
  const rules = settings.boot.ext?.modules
  // An empty role also falls back to `anon`.
  const role = state.staff?.role || rules?.anon
  if (!rules?.roles || !role || role === MANAGER) return "modify"
  const module = moduleOf(rules, address)
  return module === undefined ? "modify" : accessOf(rules, role, module)
}

export const isManager = ({ state }: Till): boolean => !state.staff?.role || state.staff.role === MANAGER
