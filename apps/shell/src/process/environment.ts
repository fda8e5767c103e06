import { Effect } from "effect"

export type Environment = Readonly<Partial<Record<string, string>>>

/** How the browser shows its windows: in front, without taking the keyboard, or not at all. */
export type WindowMode = "shown" | "background" | "hidden"

/** The switch's value when it is one of the literals. Any other is ignored with a warning. */
const literalOf = Effect.fnUntraced(function* <Literal extends string>(
  literals: ReadonlyArray<Literal>,
  name: string,
  environment: Environment,
) {
  const value = environment[name]
  if (!value) return undefined
  const literal = literals.find((known) => known === value)
  if (literal === undefined) yield* Effect.logWarning(`${name} is not one of ${literals.join(", ")}; it is ignored`)
  return literal
})

export const windowModeOf = (environment: Environment): Effect.Effect<WindowMode> =>
  Effect.map(
    literalOf<WindowMode>(["shown", "background", "hidden"], "VESK_WINDOW", environment),
    (mode) => mode ?? "shown",
  )

/** Whether agent control starts enabled; nothing leaves it to the saved choice. */
export const agentControlOf = (environment: Environment): Effect.Effect<boolean | undefined> =>
  Effect.map(literalOf(["0", "1"], "VESK_CONTROL", environment), (value) =>
    value === undefined ? undefined : value === "1",
  )
