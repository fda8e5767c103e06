/**
 * Describes customers in two forms: the client service's record, where little beyond id and name
 * is certain, and the ticket's `Client`, whose counts are required. Turning the first into the
 * second therefore needs values for missing points and visits.
 */
export interface LoyaltyTier {
  readonly id: string
  readonly name: string
  readonly color: string
}

export interface ClientProfile {
  readonly sizes?: Readonly<Record<string, unknown>>
  readonly brands?: ReadonlyArray<unknown>
}

/** The customer whom the ticket belongs to. */
export interface Client {
  readonly id: string
  readonly name: string
  readonly points: number
  readonly lifetimePoints: number
  readonly visits: number
  readonly lastVisit: string | null
  readonly tier: LoyaltyTier | null
  readonly profile?: ClientProfile
}

/** A customer as the client service tells of them. */
export interface ClientRecord extends ClientProfile {
  readonly id: string
  readonly name: string
  readonly phone?: string
  readonly street?: string
  readonly postcode?: string
  readonly city?: string
  readonly points?: number
  readonly lifetimePoints?: number
  readonly visits?: number
  readonly lastVisit?: string | null
  /**
   * Sizes and brands can also stand at the top level, inherited from `ClientProfile`.
   */
  readonly profile?: ClientProfile
}
