/** Whether the user was asked, and agreed. */
interface Consent {
  readonly asked: boolean
  readonly enabled: boolean
}

const MAX_HELD = 200

/** Holds what may only be sent once the user has agreed. */
export const makeConsentGate = <Item>(first: Consent) => {
  let consent = first
  let held: Array<Item> = []

  const sharing = () => consent.asked && consent.enabled

  return {
    consent: () => consent,
    sharing,
    /** What to send now: the item itself, or nothing. */
    offer: (item: Item): ReadonlyArray<Item> => {
      if (sharing()) return [item]
      if (!consent.asked && held.length < MAX_HELD) held.push(item)
      return []
    },
    /** What was held and may be sent now. */
    decide: (enabled: boolean): ReadonlyArray<Item> => {
      const released = enabled ? held : []
      held = []
      consent = { asked: true, enabled }
      return released
    },
  }
}
