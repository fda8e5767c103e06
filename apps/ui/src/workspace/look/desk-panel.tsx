import { Button } from "@ferrune/interface/kit"
import { component, type Next, type Send } from "@ferrune/interface/runtime"
import { type AppIconId, apps, type RadedPreferences } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { sitesKey } from "../domains/site-domains.ts"
import { makerApps } from "../maker-links.ts"
import { type Memory, remember, toggled } from "../memory.ts"
import { Block, Picker, Toggle } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { SPACE_COLORS, SPACE_SYMBOLS } from "./look.ts"
import { storedPreferences } from "./preferences.ts"
import { changePreferences } from "./save-preferences.ts"
import { TabMemory } from "./tab-memory.tsx"

type Args = { readonly place: Place; readonly memory: Memory }

const SCHEMES = [
  { value: "auto", title: "Système" },
  { value: "light", title: "Clair" },
  { value: "dark", title: "Sombre" },
] as const
const DENSITIES = [
  { value: "normal", title: "Confort" },
  { value: "compact", title: "Compacte" },
] as const

const byPlace = (choices: ReadonlyArray<{ readonly title: string }>) =>
  choices.map(({ title }, at) => ({ value: `${at}`, title }))

type Message =
  | { readonly _tag: "ChoseScheme"; readonly scheme: string }
  | { readonly _tag: "ChoseDensity"; readonly density: RadedPreferences["density"] }
  | { readonly _tag: "ChoseForSpace"; readonly what: "color" | "symbol"; readonly at: string }
  | { readonly _tag: "ClickedApp"; readonly icon: AppIconId }
  | { readonly _tag: "ClickedSetting"; readonly op: "Import" | "Passwords" | "Theme" }

const ask = assistantLine("workspace/Desk")
const schemeKey = ({ profile }: Place) => `ferrune.look.${profile}.scheme`

const toggleApp = (icon: AppIconId, { place, memory }: Args) => {
  const { hidden } = storedPreferences(memory, place.profile)
  // One app always stays.
  const mayHide = hidden.length < apps.length - 1
  if (!hidden.includes(icon) && !mayHide) return []
  return changePreferences(place, memory, { hidden: toggled(hidden, icon) as ReadonlyArray<AppIconId> })
}

const update = (model: null, message: Message, args: Args): Next<null, Message> => {
  const { place, memory } = args
  switch (message._tag) {
    case "ChoseScheme": {
      const { scheme } = message
      return [model, [ask(place, { op: "Theme", text: scheme }), remember({ [schemeKey(place)]: scheme })]]
    }
    case "ChoseDensity":
      return [model, changePreferences(place, memory, { density: message.density })]
    case "ChoseForSpace":
      return [model, [remember({ [`${sitesKey(place)}.${message.what}`]: message.at })]]
    case "ClickedApp":
      return [model, toggleApp(message.icon, args)]
    case "ClickedSetting":
      return [model, [ask(place, { op: message.op })]]
    default:
      return message satisfies never
  }
}

const AppToggles = ({ place, memory, send }: Args & { readonly send: Send<Message> }) => {
  const { hidden } = storedPreferences(memory, place.profile)
  return makerApps.length === 0 ? null : (
    <>
      <h3>Applications de l’accueil</h3>
      {makerApps.map(({ icon, title }) => (
        <Toggle key={icon} title={title} on={!hidden.includes(icon)} click={() => send({ _tag: "ClickedApp", icon })} />
      ))}
    </>
  )
}

const Appearance = ({ place, memory, send }: Args & { readonly send: Send<Message> }) => {
  const key = sitesKey(place)
  const pickers = (["color", "symbol"] as const).map((what) => ({
    what,
    label: what === "color" ? "Couleur de l’espace" : "Icône de l’espace",
    options: byPlace(what === "color" ? SPACE_COLORS : SPACE_SYMBOLS),
  }))
  return (
    <>
      <div class="setting-line">
        Thème
        <Picker
          label="Thème"
          options={SCHEMES}
          value={SCHEMES.find(({ value }) => value === memory[schemeKey(place)])?.value ?? "auto"}
          chose={(scheme) => send({ _tag: "ChoseScheme", scheme })}
        />
      </div>
      <div class="setting-line">
        Densité
        <Picker
          label="Densité"
          options={DENSITIES}
          value={storedPreferences(memory, place.profile).density}
          chose={(density) => send({ _tag: "ChoseDensity", density })}
        />
      </div>
      {pickers.map(({ what, label, options }) => (
        <div key={what} class="setting-line">
          {label}
          <Picker
            label={label}
            options={options}
            value={options.find(({ value }) => value === memory[`${key}.${what}`])?.value ?? "0"}
            chose={(at) => send({ _tag: "ChoseForSpace", what, at })}
          />
        </div>
      ))}
    </>
  )
}

/** The browser's own tools: what its tabs take, what it can bring along, and how the workspace looks. */
export const DeskPanel = component<Args, null, Message>({
  name: "DeskPanel",
  init: () => [null],
  update,
  view: (_, send, args) => (
    <>
      <TabMemory place={args.place} />
      <Button onClick={() => send({ _tag: "ClickedSetting", op: "Import" })}>Import Chromium</Button>
      <Button onClick={() => send({ _tag: "ClickedSetting", op: "Passwords" })}>1Password et Bitwarden</Button>
      <Block title="Apparence et accueil" open>
        <Appearance {...args} send={send} />
        <AppToggles {...args} send={send} />
        <Button onClick={() => send({ _tag: "ClickedSetting", op: "Theme" })}>Réglages avancés</Button>
      </Block>
    </>
  ),
})
