import type { Till } from "../till.ts"

export const clockText = (now: Date = new Date()): string =>
  [now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, "0")).join(":")

const showsOpenTickets = ({ state }: Till): boolean =>
  state.sheet === null && (state.view === "floor" || state.view === "waiting")

/** A ticket that other tills may be changing, too. */
const showsKnownTicket = ({ state }: Till): boolean =>
  state.sheet === null && state.ticket !== null && state.register.tickets[state.ticket.id] !== undefined

/** What other tills did meanwhile, where it is shown. */
const followOpenTickets = (till: Till): void => {
  if (showsOpenTickets(till) || showsKnownTicket(till)) void till.register.poll()
}

const sendWhatWaits = (till: Till): void => {
  const { register } = till
  if (register.flushing()) return
  void (register.online() ? register.flush() : register.poll())
}

/** What happens by itself while the till runs. */
export const startTimers = (till: Till): void => {
  const { setInterval, document } = till.environment
  setInterval(() => {
    const clock = document.getElementById("pos-clock")
    if (clock !== null) clock.textContent = clockText()
  }, 15_000)
  setInterval(() => followOpenTickets(till), 7_000)
  setInterval(() => {
    if (showsOpenTickets(till)) till.render()
  }, 30_000)
  setInterval(() => sendWhatWaits(till), 20_000)
}
