import { createHash, randomUUID } from "node:crypto"
import { Session } from "node:inspector"
import { constants, createContext, Script } from "node:vm"

interface DeclaredNames {
  /** By `var` and `function`. */
  readonly variables: ReadonlyArray<string>
  /** By `const`, `let` and `class`. */
  readonly constants: ReadonlyArray<string>
}

/** No object has these: only V8's own tools tell them. */
const constantsIn = (worldName: string): ReadonlyArray<string> => {
  const session = new Session()
  session.connect()
  let names: ReadonlyArray<string> = []
  session.on("Runtime.executionContextCreated", ({ params: { context } }) => {
    if (context.name !== worldName) return
    session.post("Runtime.globalLexicalScopeNames", { executionContextId: context.id }, (_, found) => {
      names = found?.names ?? []
    })
  })
  session.post("Runtime.enable")
  session.disconnect()
  return names
}

/** V8 declares all names before a script begins, and this one ends there. */
const declare = (code: string): DeclaredNames => {
  const name = randomUUID()
  const world = createContext(constants.DONT_CONTEXTIFY, { name })
  // A script may declare again what is there.
  for (const known of Object.getOwnPropertyNames(world)) Reflect.deleteProperty(world, known)
  const fixed = Object.getOwnPropertyNames(world)
  try {
    new Script(`throw 0;\n${code}`).runInContext(world)
  } catch {}
  const variables = Object.getOwnPropertyNames(world).filter((variable) => !fixed.includes(variable))
  return { variables, constants: constantsIn(name) }
}

const known = new Map<string, DeclaredNames>()
const MAX_KNOWN = 1_000

/** What a script declares for those after it. Nothing of it runs. */
export const declaredNames = (code: string): DeclaredNames => {
  const digest = createHash("sha256").update(code).digest("base64url")
  const names = known.get(digest) ?? declare(code)
  if (known.size >= MAX_KNOWN) known.clear()
  known.set(digest, names)
  return names
}
