import { once } from "node:events"
import { readFileSync } from "node:fs"
import { connect, type Socket } from "node:net"
import { join } from "node:path"
import { createInterface } from "node:readline"

interface Reply {
  readonly _tag: "Exit" | "Chunk" | "Defect"
  readonly requestId: string
  readonly values?: ReadonlyArray<unknown>
  readonly exit?: {
    readonly _tag: "Success" | "Failure"
    readonly value?: unknown
    readonly cause?: ReadonlyArray<object>
  }
}

/** A program that knows nothing of the browser but its protocol: one JSON message in each line. */
export class ControlClient {
  readonly #socket: Socket
  readonly #waiting = new Map<string, (reply: Reply) => void>()
  #lastId = 0

  private constructor(socket: Socket) {
    this.#socket = socket
    createInterface(socket).on("line", (line) => {
      const reply = JSON.parse(line) as Reply
      this.#waiting.get(reply.requestId)?.(reply)
    })
  }

  /** Finds the browser through the file that it leaves in its folder. */
  static async connect(folder: string): Promise<ControlClient> {
    const { socket } = JSON.parse(readFileSync(join(folder, "control.json"), "utf8")) as { readonly socket: string }
    const connection = connect(socket)
    await once(connection, "connect")
    return new ControlClient(connection)
  }

  /** The answer, or a text with the reason and the message of the failure. */
  ask<Answer = unknown>(tag: string, payload: object = {}): Promise<Answer> {
    const id = String(++this.#lastId)
    return new Promise((resolve) => {
      this.#waiting.set(id, ({ exit }) => {
        this.#waiting.delete(id)
        const failure = exit?.cause?.[0] as { readonly error?: { readonly reason: string; readonly message: string } }
        const text = failure?.error ? `${failure.error.reason}: ${failure.error.message}` : JSON.stringify(exit)
        resolve((exit?._tag === "Success" ? exit.value : text) as Answer)
      })
      this.send({ _tag: "Request", id, tag, payload })
    })
  }

  /** Calls back with each value of a stream. */
  watch(tag: string, hear: (value: unknown) => void): void {
    const id = String(++this.#lastId)
    this.#waiting.set(id, ({ _tag, values = [] }) => {
      if (_tag !== "Chunk") return
      values.forEach(hear)
      this.send({ _tag: "Ack", requestId: id })
    })
    this.send({ _tag: "Request", id, tag })
  }

  send(message: unknown): void {
    this.#socket.write(`${typeof message === "string" ? message : JSON.stringify(message)}\n`)
  }

  get ended(): Promise<unknown> {
    return this.#socket.closed ? Promise.resolve() : once(this.#socket, "close")
  }

  close(): void {
    this.#socket.destroy()
  }
}
