import { Button, IconButton } from "@ferrune/interface/kit"
import { component, type Next, onWindow, type Send } from "@ferrune/interface/runtime"
import { type AgencyReply, type QuarnPilotId, quarnPilots, type Tab } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { overviewOf } from "../client/overview.ts"
import { directoryOf, recentSpaces } from "../directory.ts"
import { wishForPanel } from "../events.ts"
import { storedPreferences } from "../look/preferences.ts"
import { changePreferences } from "../look/save-preferences.ts"
import { type Memory, memories, readMemory, toggled } from "../memory.ts"
import { openLink } from "../open-link.ts"
import { Toggle } from "../pieces.tsx"
import { hasManagementPage, type Place } from "../place.ts"
import { portsOf } from "../workshop/live-preview.tsx"
import { type CardEntry, type CardName, type Day, fullCards, greeting } from "./cards.ts"

type Args = { readonly profile: string; readonly scope: string; readonly signedIn: boolean }

type Model = {
  readonly memory: Memory
  readonly day: Omit<Day, "recent">
  readonly choosing: boolean
  /** Counts the refreshes; answers to an older one no longer count. */
  readonly refresh: number
  readonly waiting: number
}

type Asked = "Discover" | "Vizer" | "Overview"

type Message =
  | { readonly _tag: "ChangedMemory"; readonly memory: Memory }
  | { readonly _tag: "ClickedRefresh" }
  | { readonly _tag: "GotReply"; readonly op: Asked; readonly refresh: number; readonly reply: AgencyReply }
  | { readonly _tag: "SignedOut" }
  | { readonly _tag: "ClickedChoose" }
  | { readonly _tag: "ClickedCard"; readonly name: CardName }
  | { readonly _tag: "ClickedModule"; readonly id: QuarnPilotId }
  | { readonly _tag: "GotModule"; readonly reply: AgencyReply }

const lines = {
  Discover: assistantLine("dashboard/Discover"),
  Vizer: assistantLine("dashboard/Vizer"),
  Overview: assistantLine("dashboard/Overview"),
}
const openModule = assistantLine("dashboard/Module")

const placeOf = ({ profile, scope }: Args): Place => ({ profile, scope, tab: "", url: "", tabs: [] })

const emptyDay = ({ scope, signedIn }: Args): Model["day"] => ({
  scope,
  signedIn,
  signedOut: false,
  directory: null,
  overview: [],
  ports: [],
})

const refresh = (model: Model, args: Args): Next<Model, Message> => {
  const number = model.refresh + 1
  const asked: ReadonlyArray<Asked> = [
    "Discover",
    ...(args.signedIn ? (["Vizer"] as const) : []),
    ...(args.signedIn && args.scope !== "" ? (["Overview"] as const) : []),
  ]
  return [
    { ...model, day: emptyDay(args), refresh: number, waiting: asked.length },
    asked.map((op) => lines[op](placeOf(args), { op }, (reply) => ({ _tag: "GotReply", op, refresh: number, reply }))),
  ]
}

const withReply = (day: Model["day"], op: Asked, reply: AgencyReply): Model["day"] => {
  switch (op) {
    case "Discover":
      return { ...day, ports: portsOf(reply) }
    case "Vizer":
      return { ...day, directory: directoryOf(reply.value) ?? "Failed" }
    case "Overview":
      return { ...day, overview: overviewOf(reply.value) ?? [] }
    default:
      return op satisfies never
  }
}

const update = (model: Model, message: Message, args: Args): Next<Model, Message> => {
  const place = placeOf(args)
  switch (message._tag) {
    case "ChangedMemory":
      return [{ ...model, memory: message.memory }]
    case "ClickedRefresh":
      return refresh(model, args)
    case "GotReply": {
      const { op, refresh, reply } = message
      if (refresh !== model.refresh) return [model]
      return [{ ...model, day: withReply(model.day, op, reply), waiting: model.waiting - 1 }]
    }
    case "SignedOut": {
      const day = { ...emptyDay(args), signedOut: true, ports: model.day.ports }
      return [{ ...model, day, refresh: model.refresh + 1, waiting: 0 }]
    }
    case "ClickedChoose":
      return [{ ...model, choosing: !model.choosing }]
    case "ClickedCard": {
      const widgets = toggled(storedPreferences(model.memory, args.profile).widgets, message.name)
      return [model, changePreferences(place, model.memory, { widgets: widgets as ReadonlyArray<CardName> })]
    }
    case "ClickedModule":
      return [
        model,
        [openModule(place, { op: "Standalone", text: message.id }, (reply) => ({ _tag: "GotModule", reply }))],
      ]
    case "GotModule":
      if (!message.reply.ok) wishForPanel(args, "Pins")
      return [model]
    default:
      return message satisfies never
  }
}

const open = (args: Args, entry: CardEntry): void => {
  if ("url" in entry) openLink(args, entry.url)
  else wishForPanel(args, entry.panel, entry.text)
}

type ViewProps = { readonly model: Model; readonly args: Args; readonly send: Send<Message> }

const Heading = ({ model, day, send }: Omit<ViewProps, "args"> & { readonly day: Day }) => (
  <header class="line">
    <h2 class="hello">{greeting(day)}</h2>
    <span class="soft">
      {new Date().toLocaleDateString("fr-FR", {
        weekday: "long",
        day: "numeric",
        month: "long",
        timeZone: "Europe/Paris",
      })}
    </span>
    <IconButton
      icon="reload"
      label="Actualiser"
      disabled={model.waiting > 0}
      onClick={() => send({ _tag: "ClickedRefresh" })}
    />
    <IconButton
      icon="sliders"
      label="Personnaliser Vizer"
      aria-expanded={model.choosing}
      onClick={() => send({ _tag: "ClickedChoose" })}
    />
  </header>
)

type CardsProps = { readonly cards: ReturnType<typeof fullCards>; readonly args: Args }

const Cards = ({ cards, args }: CardsProps) =>
  cards.length === 0 ? null : (
    <div class={args.signedIn ? "day filling" : "day"}>
      {cards.map(({ name, title, hue, entries }) => (
        <section key={name} style={{ "--hue": `${hue}` }}>
          <h3>{title}</h3>
          {entries.map((entry, at) => (
            <button
              key={`${at} ${entry.label}`}
              type="button"
              class="ink"
              title={entry.label}
              onClick={() => open(args, entry)}
            >
              {entry.label}
            </button>
          ))}
        </section>
      ))}
    </div>
  )

const Vizer = ({ model, args, send }: ViewProps) => {
  const { widgets, library } = storedPreferences(model.memory, args.profile)
  const day = { ...model.day, recent: recentSpaces(model.memory, args.profile) }
  const cards = fullCards(day)
  return (
    <>
      <Heading model={model} day={day} send={send} />
      {model.choosing ? (
        <div class="choices">
          {cards.map(({ name, title }) => (
            <Toggle
              key={name}
              title={title}
              on={!widgets.includes(name)}
              click={() => send({ _tag: "ClickedCard", name })}
            />
          ))}
        </div>
      ) : null}
      <Cards cards={cards.filter(({ name }) => !widgets.includes(name))} args={args} />
      {library.length === 0 ? null : (
        <div class="choices">
          {quarnPilots
            .filter(({ id }) => library.includes(id))
            .map(({ id, title }) => (
              <Button key={id} onClick={() => send({ _tag: "ClickedModule", id })}>{`${title} · hors ligne`}</Button>
            ))}
        </div>
      )}
    </>
  )
}

const DashboardOf = component<Args, Model, Message>({
  name: "Dashboard",
  init: (args) => refresh({ memory: readMemory(), day: emptyDay(args), choosing: false, refresh: 0, waiting: 0 }, args),
  update,
  subscriptions: () => [
    memories((memory) => ({ _tag: "ChangedMemory", memory })),
    onWindow("raded-signed-out", () => ({ _tag: "SignedOut" })),
  ],
  view: (model, send, args) => <Vizer model={model} args={args} send={send} />,
})

type Props = { readonly profile: string; readonly scope: string; readonly tabs: ReadonlyArray<Tab> }

/** The day at a glance, on the new-tab page. */
export const Dashboard = ({ profile, scope, tabs }: Props) => {
  const signedIn = hasManagementPage(tabs)
  return <DashboardOf key={`${profile} ${scope} ${signedIn}`} profile={profile} scope={scope} signedIn={signedIn} />
}
