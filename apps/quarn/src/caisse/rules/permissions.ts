/**
 * Holds the default rights and colours of each role and answers whether a role may do something.
 * Rights come from the map the caller passes in, which need not be the defaults.
 */
const ALL = ["void", "discount", "closeService", "reprint", "transfer", "pay", "order"]

export const DEFAULT_PERMISSIONS: Readonly<Record<string, ReadonlyArray<string>>> = {
  Gérant: ALL,
  Manager: ALL,
  Serveur: ["order", "pay", "transfer", "reprint"],
  Caissier: ["order", "pay", "reprint"],
  Cuisine: [],
}

export type Permission = "void" | "discount" | "closeService" | "transfer" | "backoffice"

/** A role without a list of rights may do everything here; the register checks rights by itself. */
export const mayDo = (
  permissions: Readonly<Record<string, ReadonlyArray<string>>>,
  role: string | undefined,
  permission: Permission,
): boolean => {
  const granted = role ? permissions[role] : undefined
  // An empty list refuses everything, as for Cuisine, whereas a missing role or one absent from
  // the map is allowed.
  return granted === undefined || granted.includes(permission)
}

const ROLE_COLORS: Readonly<Record<string, string>> = {
  Gérant: "#8A6400",
  Manager: "#4A68A6",
  Serveur: "#102A43",
  Caissier: "#0E7490",
  Cuisine: "#B45309",
}

/**
 * A missing or unlisted role gets the fallback colour.
 */
export const roleColor = (role: string | undefined): string => ROLE_COLORS[role ?? ""] ?? "#697489"
