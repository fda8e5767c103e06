import type { TillState } from "../state.ts"
import type { RegisterReply } from "./register-client.ts"

const isRecord = (value: unknown): value is Readonly<Record<string, never>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/** Takes over what a reply tells of the shop; what it leaves out stays. */
export const absorbState = (state: TillState, reply: RegisterReply): void => {
  const { register } = state
  register.tickets = reply.tickets || register.tickets
  register.tables = reply.tables || register.tables
  register.summary = reply.summary || register.summary
  register.sales = reply.sales || register.sales
  if (reply.serviceDate) register.serviceDate = reply.serviceDate
  if (reply.shift !== undefined) register.shift = reply.shift
  if (reply.training !== undefined) register.training = Boolean(reply.training)
  if (isRecord(reply.qrWait)) register.qrWait = reply.qrWait
  if (isRecord(reply.stock)) state.stock = reply.stock
  if (reply.demo !== undefined) register.demo = reply.demo ? (register.demo ?? "personal") : null
}
