import { Button, glyphIcon, TextField } from "@ferrune/interface/kit"
import { component, type Next, type Send } from "@ferrune/interface/runtime"
import { managePage, supportUrl, type WorkspaceRow } from "@ferrune/protocol"
import { known, managePins } from "../maker-links.ts"
import { type Memory, remember } from "../memory.ts"
import { openLink } from "../open-link.ts"
import { Block, LinkRow, note } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { type Domains, httpsOrigin, otherEnvironmentUrl, pageAddress } from "./addresses.ts"
import { siteDomains, sitesKey, withoutScheme } from "./site-domains.ts"

type Args = { readonly place: Place; readonly memory: Memory; readonly known: WorkspaceRow | undefined }
/** The fields as typed. */
type Model = Domains & { readonly note: string; readonly open: boolean; readonly stored: Domains }
type Message =
  | { readonly _tag: "ChangedArgs" }
  | { readonly _tag: "Typed"; readonly name: keyof Domains; readonly text: string }
  | { readonly _tag: "ClickedSave" }
  | { readonly _tag: "ClickedSites" }
type Report = { readonly _tag: "ChosePanel"; readonly name: "Sites" }

const REFUSAL = "Indiquez deux domaines HTTPS distincts, sans chemin. La préproduction est facultative."

const normal = ({ production, staging }: Domains): Domains => ({
  production: httpsOrigin(production),
  staging: httpsOrigin(staging),
})

const save = (model: Model, { place }: Args): Next<Model, Message, Report> => {
  const { production, staging } = normal(model)
  const isStagingSound = model.staging.trim() === "" || (staging !== "" && staging !== production)
  if (production === "" || !isStagingSound) return [{ ...model, note: REFUSAL }]
  const key = sitesKey(place)
  return [
    {
      ...model,
      production,
      staging,
      stored: { production, staging },
      note: "Domaines enregistrés sur cet appareil.",
    },
    [remember({ [`${key}.production`]: production, [`${key}.staging`]: staging })],
  ]
}

/** A restored copy or the directory may name other domains. */
const follow = (model: Model, { place, memory, known }: Args): Model => {
  const { production, staging } = siteDomains(memory, place, known)
  const isSame = model.stored.production === production && model.stored.staging === staging
  return isSame ? model : { ...model, production, staging, stored: { production, staging } }
}

const update = (model: Model, message: Message, args: Args): Next<Model, Message, Report> => {
  switch (message._tag) {
    case "ChangedArgs":
      return [follow(model, args)]
    case "Typed":
      return [{ ...model, [message.name]: message.text }]
    case "ClickedSave":
      return save(model, args)
    case "ClickedSites":
      return [model, [], { _tag: "ChosePanel", name: "Sites" }]
    default:
      return message satisfies never
  }
}

const MOST_PINS = 5

type Link = { readonly title: string; readonly url: string }

/** Ways to the client's sites from the page that is shown. */
const siteLinks = (address: string, domains: Domains): ReadonlyArray<Link> => {
  const { production, staging } = domains
  const onStaging = staging !== "" && URL.parse(pageAddress(address))?.origin === staging
  const other = otherEnvironmentUrl(address, domains)
  const admin = onStaging ? staging : production
  return [
    { title: onStaging ? "Passer en production" : "Passer en préproduction", url: other },
    { title: "Site en production", url: production && `${production}/` },
    { title: "Préproduction", url: staging && `${staging}/` },
    { title: onStaging ? "WordPress · test" : "WordPress", url: admin && `${admin}/wp-admin/` },
  ].filter(({ url }) => url !== "")
}

const workspaceLinks = known([
  ...managePins.slice(0, MOST_PINS),
  { title: "Demandes clients", url: supportUrl, glyph: "chat" as const },
  { title: "Administration", url: managePage("/manage/sites"), glyph: "gear" as const },
])

const Links = ({ model, place, send }: Args & { readonly model: Model; readonly send: Send<Message> }) => {
  const domains = normal(model)
  return (
    <>
      {domains.production === "" ? null : note(withoutScheme(domains.production))}
      {siteLinks(place.url, domains).map(({ title, url }) => (
        <LinkRow key={title} title={title} icon={glyphIcon("globe")} click={() => openLink(place, url)} />
      ))}
      {place.scope === "" ? (
        <Button onClick={() => send({ _tag: "ClickedSites" })}>Sélectionner un espace</Button>
      ) : (
        workspaceLinks.map(({ title, url, glyph }) => (
          <LinkRow key={title} title={title} icon={glyphIcon(glyph)} click={() => openLink(place, url)} />
        ))
      )}
    </>
  )
}

const FIELDS = [
  { name: "production", label: "Production" },
  { name: "staging", label: "Préproduction" },
] as const

const Fields = ({ model, send }: { readonly model: Model; readonly send: Send<Message> }) => (
  <Block title="Associer les domaines" open={model.open}>
    {FIELDS.map(({ name, label }) => (
      // biome-ignore lint/a11y/noLabelWithoutControl: TextField is the control
      <label key={name}>
        {label}
        <TextField
          label={label}
          placeholder="https://…"
          value={model[name]}
          typed={(text) => send({ _tag: "Typed", name, text })}
        />
      </label>
    ))}
    <Button onClick={() => send({ _tag: "ClickedSave" })}>Enregistrer les sites</Button>
  </Block>
)

const titleOf = ({ place: { scope }, known }: Args): string => {
  if (known !== undefined) return known.title
  return scope === "" ? "Adresses du profil · sans espace Manage" : `Espace · ${scope.slice(-6)}`
}

/** Names the client's web sites, and leads to them. */
export const DomainsEditor = component<Args, Model, Message, Report>({
  name: "DomainsEditor",
  init: ({ place, memory, known }) => {
    const domains = siteDomains(memory, place, known)
    return [{ ...domains, note: "", open: domains.production === "", stored: domains }]
  },
  changedArgs: () => ({ _tag: "ChangedArgs" }),
  update,
  view: (model, send, args) => (
    <>
      {note(titleOf(args))}
      <Fields model={model} send={send} />
      <div role="status">{note(model.note)}</div>
      <Links {...args} model={model} send={send} />
    </>
  ),
})
