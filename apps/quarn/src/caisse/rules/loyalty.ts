/*
 * Fills in a shop's loyalty record with defaults and finds the tier that a client's lifetime
 * points reach. The settings built first supply the ordered tiers that the lookup then walks.
 */
import type { LoyaltyRecord } from "../records/boot.ts"
import type { LoyaltyTier } from "../records/client.ts"

export interface LoyaltySettings {
  readonly enabled: boolean
  /** Euros. */
  readonly pointValue: number
  /** Points are spent as vouchers, elsewhere. */
  readonly voucher: boolean
  /** By the points of a lifetime that each needs, lowest first. */
  readonly tiers: ReadonlyArray<LoyaltyTier & { readonly from: number }>
}

const TIERS = [
  { id: "bronze", name: "Bronze", color: "#B07A4B", from: 0 },
  { id: "argent", name: "Argent", color: "#94A3B8", from: 500 },
  { id: "or", name: "Or", color: "#D4A017", from: 1500 },
  { id: "platine", name: "Platine", color: "#6E8BC4", from: 4000 },
] as const

export const loyaltySettings = (own: LoyaltyRecord | undefined): LoyaltySettings => {
  // Own thresholds count only as a set of three, for the tiers above the first. Index `at - 1`
  // finds nothing for bronze, which keeps 0; a zero or unreadable threshold also falls back to the
  // default.
  const thresholds = own?.tiers?.length === 3 ? own.tiers : []
  return {
    enabled: own?.enabled !== false,
    pointValue: Number(own?.pointValueEur) || 0.05,
    voucher: Boolean(own?.voucher),
    tiers: TIERS.map((tier, at) => ({ ...tier, from: Number(thresholds[at - 1]) || tier.from })),
  }
}

export const tierOf = ({ tiers }: LoyaltySettings, lifetimePoints: unknown): LoyaltyTier | null => {
  const points = Math.max(0, Math.floor(Number(lifetimePoints) || 0))
  // Takes the last match, so the tiers must ascend: with the defaults, 1600 points give "or".
  const reached = tiers.findLast(({ from }) => from <= points)
  return reached === undefined ? null : { id: reached.id, name: reached.name, color: reached.color }
}
