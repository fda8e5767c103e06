/*
 * Turns a definition of model, update and view into a Preact component class whose instances each
 * own a Program. The program is built with the instance, starts on mount, follows new arguments
 * after they were drawn, and ends on unmount. Model changes redraw through forceUpdate, which
 * bypasses shouldComponentUpdate, so that check judges arguments alone.
 */
import type { ComponentChildren, ComponentType } from "preact"
import { Guarded } from "./memo.ts"
import { type Behaviour, Program } from "./program.ts"
import { sameFields } from "./same.ts"

export type Send<Message> = (message: Message) => void

export type ComponentDefinition<Args, Model, Message, Report> = Behaviour<Args, Model, Message, Report> & {
  readonly name: string
  readonly view: (model: Model, send: Send<Message>, args: Args) => ComponentChildren
  /** The message that tells the component of new arguments, where drawing them isn't enough. */
  readonly changedArgs?: (args: Args) => Message
}

export type Reporting<Report> = { readonly onReport?: (report: Report) => void }

/** Makes a component that a view can place, with its arguments as properties. */
export const component = <Args extends object, Model, Message, Report = never>(
  definition: ComponentDefinition<Args, Model, Message, Report>,
): ComponentType<Args & Reporting<Report>> =>
  class Placed extends Guarded<Args & Reporting<Report>> {
    static override displayName = definition.name

    readonly #program = new Program<Args, Model, Message, Report>(definition, this.props, {
      changed: () => this.forceUpdate(),
      // Looked up at the time of the report: a new onReport alone causes no redraw, yet Preact
      // still stores it in the properties, so the latest one is called.
      report: (report) => this.props.onReport?.(report),
    })

    override componentDidMount(): void {
      this.#program.start()
    }

    override shouldComponentUpdate(next: Args & Reporting<Report>): boolean {
      return !sameFields(argsOf(this.props), argsOf(next))
    }

    override componentDidUpdate(before: Args & Reporting<Report>): void {
      // Redraws for a model change arrive here too, with equal arguments; without this check each
      // of them would send the changedArgs message again.
      if (sameFields(argsOf(before), argsOf(this.props))) return
      this.#program.follow(this.props)
      if (definition.changedArgs !== undefined) this.#program.send(definition.changedArgs(this.props))
    }

    override componentWillUnmount(): void {
      this.#program.end()
    }

    override draw(): ComponentChildren {
      return definition.view(this.#program.model, this.#program.send, this.props)
    }
  }

const argsOf = ({ onReport, ...args }: Reporting<never>): object => args
