import { type Socket as Connection, createServer, type Server } from "node:net"
import { Effect, FiberSet, Layer } from "effect"
import { unixPathAddress } from "effect/net/NetAddress"
import * as Socket from "effect/socket/Socket"
import * as SocketServer from "effect/socket/SocketServer"

const closed = (closeReason?: string) =>
  new Socket.SocketError({
    reason: new Socket.SocketCloseError({ code: 1000, ...(closeReason !== undefined && { closeReason }) }),
  })
const unread = (cause: unknown) => new Socket.SocketError({ reason: new Socket.SocketReadError({ cause }) })
const unwritten = (cause: unknown) => new Socket.SocketError({ reason: new Socket.SocketWriteError({ cause }) })

/** Reads on only once the last piece is dealt with, and writes on only once the other side has taken it. */
const socketOf = (connection: Connection): Socket.Socket => {
  const pieces = connection[Symbol.asyncIterator]() as AsyncIterator<Buffer>
  const pull = Effect.tryPromise({ try: () => pieces.next(), catch: unread }).pipe(
    Effect.flatMap(({ done, value }) =>
      done ? Effect.fail(closed()) : Effect.succeed([value as Uint8Array] as const),
    ),
  )
  const write = (piece: Uint8Array | string | Socket.CloseEvent): Effect.Effect<void, Socket.SocketError> => {
    if (Socket.isCloseEvent(piece)) return Effect.sync(() => void connection.destroy())
    return Effect.callback((resume) => {
      connection.write(piece, (cause) => resume(cause ? Effect.fail(unwritten(cause)) : Effect.void))
    })
  }
  return Socket.make({
    reader: Effect.as(
      Effect.addFinalizer(() => Effect.sync(() => connection.destroy())),
      { pull, upgrade: () => Effect.fail(closed("No encryption")) },
    ),
    writer: Effect.succeed({ write, writeAll: Effect.forEach(write) as never }),
  })
}

const listen = (
  path: string,
  take: (connection: Connection) => void,
): Effect.Effect<Server, SocketServer.SocketServerError> =>
  Effect.callback((resume) => {
    const server = createServer({ pauseOnConnect: true }, take)
    const fail = (cause: unknown) =>
      resume(
        Effect.fail(new SocketServer.SocketServerError({ reason: new SocketServer.SocketServerOpenError({ cause }) })),
      )
    server.once("error", fail)
    server.listen(path, () => {
      server.off("error", fail)
      resume(Effect.succeed(server))
    })
  })

/** Takes connections at a path of the file system, or at a pipe's name on Windows. */
export const socketServer = (path: string) =>
  Layer.effect(
    SocketServer.SocketServer,
    Effect.gen(function* () {
      const connections = new Set<Connection>()
      /** A program may connect before the server runs. */
      const early: Array<Connection> = []
      let serve = (connection: Connection): void => void early.push(connection)
      const take = (connection: Connection): void => {
        connections.add(connection)
        connection.on("close", () => connections.delete(connection))
        connection.on("error", () => connection.destroy())
        serve(connection)
      }
      yield* Effect.acquireRelease(listen(path, take), (listening) =>
        Effect.sync(() => {
          listening.close()
          for (const connection of connections) connection.destroy()
        }),
      )
      return SocketServer.SocketServer.of({
        address: unixPathAddress(path),
        run: (handle) =>
          Effect.scoped(
            Effect.gen(function* () {
              const run = yield* FiberSet.makeRuntime<Effect.Services<ReturnType<typeof handle>>>()
              serve = (connection) =>
                void run(
                  Effect.ensuring(
                    Effect.catchCause(handle(socketOf(connection)), (cause) =>
                      Effect.logDebug("An agent's connection ended", cause),
                    ),
                    Effect.sync(() => connection.destroy()),
                  ),
                )
              early.splice(0).forEach(serve)
              return yield* Effect.never
            }),
          ),
      })
    }),
  )
