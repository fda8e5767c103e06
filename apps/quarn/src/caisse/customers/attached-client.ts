import type { Client, ClientProfile, ClientRecord } from "../records/client.ts"
import { tierOf } from "../rules/loyalty.ts"
import type { Till } from "../till.ts"

const profileOf = ({ profile, sizes, brands }: ClientRecord): ClientProfile | undefined => {
  if (profile) return profile
  return sizes || brands ? { ...(sizes ? { sizes } : {}), ...(brands ? { brands } : {}) } : undefined
}

/** A customer of the client service as the till keeps them. */
export const clientOf = ({ settings }: Till, record: ClientRecord): Client => {
  const profile = settings.retail ? profileOf(record) : undefined
  return {
    id: record.id,
    name: record.name,
    points: record.points || 0,
    lifetimePoints: record.lifetimePoints || 0,
    visits: record.visits || 0,
    lastVisit: record.lastVisit ?? null,
    tier: tierOf(settings.loyalty, record.lifetimePoints),
    ...(profile ? { profile } : {}),
  }
}

/** Puts a customer on the ticket, or takes them off. Points chosen for the one before stay theirs. */
export const attachClient = ({ state }: Till, client: Client | null): void => {
  state.client = client
  if (state.pay !== null) state.pay.redeem = null
}
