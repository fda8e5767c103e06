import type { RegisterState } from "../records/register-state.ts"
import type { LoyaltyResult, PrintDocument, RedemptionResult, Sale, ZReport } from "../records/sale.ts"
import type { SentTicket } from "../ticket/save-ticket.ts"
import type { OfflineQueueEntry } from "./offline-queue.ts"

/** A reply's body: besides these fields any reply may carry the register's state. */
export interface RegisterReply extends Partial<RegisterState> {
  readonly ok?: boolean
  /** A code. */
  readonly error?: string
  /** A French sentence for the user. */
  readonly message?: string
  readonly queued?: boolean
  readonly stock?: unknown
  readonly state?: unknown
  readonly sale?: Sale
  readonly nativePrint?: PrintDocument | null
  readonly loyalty?: LoyaltyResult | null
  readonly redeemed?: RedemptionResult | null
  readonly zreport?: ZReport | null
  readonly duplicata?: number
  readonly client?: { readonly hasEmail?: boolean; readonly email?: string }
}

/** `status` is 0 when no answer came. `offline`: it was queued, or could not be sent. */
export interface RegisterAnswer {
  readonly status: number
  readonly j: RegisterReply
  readonly offline?: boolean
}

export type RegisterOperation =
  | "saveTicket"
  | "voidTicket"
  | "moveTicket"
  | "reserve"
  | "clearReserve"
  | "openShift"
  | "closeShift"
  | "printEntry"
  | "reprint"
  | "receiptClient"
  | "mailReceipt"
  | "settle"

export type Payload = Readonly<Record<string, unknown>>

/** Why a call got no answer. After a time-out the request still runs, and its answer may come late. */
export class RegisterFailure extends Error {
  readonly reason: "auth" | "timeout" | "network"
  readonly pending: Promise<RegisterAnswer> | undefined

  constructor(
    reason: RegisterFailure["reason"],
    { pending, cause }: { readonly pending?: Promise<RegisterAnswer>; readonly cause?: unknown } = {},
  ) {
    super(reason, { cause })
    this.reason = reason
    this.pending = pending
  }
}

type Connection = "on" | "sync" | "off"

/** The one road to the register. */
export interface RegisterClient {
  /** Sends one operation; fails with a `RegisterFailure`. Only a settlement needs it. */
  readonly call: (operation: RegisterOperation, payload?: Payload, timeoutMillis?: number) => Promise<RegisterAnswer>
  /** Writes a change down before its turn to be sent has come. */
  readonly keep: (operation: RegisterOperation, payload: Payload) => void
  /**
   * Sends one operation. One that may wait is written down first, and is tried again until the register has taken it. Fails
   * only when the sign-in has ended.
   */
  readonly send: (operation: RegisterOperation, payload?: Payload) => Promise<RegisterAnswer>
  /** Has the register drop a ticket as it is `seen` here. One that others have served since is kept: 409. */
  readonly drop: (seen: SentTicket) => Promise<RegisterAnswer>
  /**
   * Sends what is kept of a ticket when its turn has come, which may be newer. When nothing is, it was sent meanwhile, by
   * another tab or with an earlier save, and the answer tells what became of it.
   */
  readonly save: (ticket: SentTicket) => Promise<RegisterAnswer>
  /**
   * Asks one of the register's other services, as "/api/clients?q=…" or with a body to post. A reply that isn't JSON is
   * empty. Fails with a `RegisterFailure` when no answer came.
   */
  readonly ask: (address: string, body?: Payload) => Promise<RegisterAnswer>
  /** Asks for the state; never fails. */
  readonly poll: () => Promise<void>
  /** The state as the register has it now, without taking it over; `null` when it refuses to tell. */
  readonly fetchState: () => Promise<RegisterReply | null>
  /** Takes the state over that a reply carries. */
  readonly absorb: (reply: RegisterReply | null | undefined) => void
  readonly online: () => boolean
  readonly setOnline: (online: boolean) => void
  /** The register answered. */
  readonly markContact: () => void
  readonly connection: () => Connection
  /** What waits to be sent again. */
  readonly waiting: () => ReadonlyArray<OfflineQueueEntry>
  /** Whether a change of the ticket is yet to be taken, be it on its way. */
  readonly keeps: (ticketId: string) => boolean
  /** Whether it was changed here, and not in another tab or an earlier page. */
  readonly isOwn: (entry: OfflineQueueEntry) => boolean
  /** Sends the queue now, if something waits. */
  readonly flush: () => Promise<void>
  readonly flushing: () => boolean
  readonly scheduleFlush: (millis: number) => void
  /** The ticket is settled or voided: nothing that was queued, or is told late, may bring it back. */
  readonly close: (ticketId: string) => void
  /** When the last answer with the whole state came; 0 before. */
  readonly lastFullStateAt: () => number
}
