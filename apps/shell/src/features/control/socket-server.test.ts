import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { connect } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Deferred, Effect } from "effect"
import { SocketServer } from "effect/socket/SocketServer"
import { expect, test } from "vitest"
import { socketServer } from "./socket-server.ts"

test("a program that connects before the server runs is served later", async () => {
  const folder = mkdtempSync(join(tmpdir(), "socket-"))
  const path = join(folder, "s")
  const serving = Effect.gen(function* () {
    const server = yield* SocketServer
    const program = connect(path)
    yield* Effect.promise(() => once(program, "connect"))
    const served = yield* Deferred.make<void>()
    yield* Effect.forkScoped(server.run(() => Deferred.succeed(served, undefined)))
    yield* Effect.timeout(Deferred.await(served), 2000)
    program.destroy()
    return true
  })
  const isServed = await Effect.runPromise(Effect.scoped(Effect.provide(serving, socketServer(path))))
  rmSync(folder, { recursive: true })
  expect(isServed).toBe(true)
})
