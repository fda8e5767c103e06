/*
 * Lays out the two panels that carry a query field: a general search, and the list of sites with
 * the person from the directory. Both take query and results from the model and report typing and
 * submission as messages, so the field shows what update last stored. Matching apps are looked up
 * while drawing, whereas the results below them wait for a submission.
 */
import { Button, IconButton, TextField } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { searchMakerApps } from "../../overlay/palette/maker-apps.ts"
import { initialsOf, nameOf, type Person, spaceRow } from "../directory.ts"
import { openLink } from "../open-link.ts"
import { appPicture, LinkButton, LinkRow, note } from "../pieces.tsx"
import type { Message } from "./message.ts"
import type { Model, PanelArgs } from "./model.ts"
import { directoryPage, ResultList } from "./results.tsx"
import { QUERY_FIELD } from "./update.ts"

type Props = PanelArgs & { readonly model: Model; readonly send: Send<Message> }

const SearchForm = ({
  query,
  placeholder,
  send,
}: Pick<Model, "query"> & Pick<Props, "send"> & { readonly placeholder: string }) => (
  <div class="line-field">
    <TextField
      label={placeholder}
      placeholder={placeholder}
      name={QUERY_FIELD}
      maxLength={80}
      value={query}
      typed={(text) => send({ _tag: "TypedQuery", query: text })}
      pressed={(key) => {
        // Enter and the arrow button send the same message, so both meet the same length check in
        // update.
        if (key === "Enter") send({ _tag: "SubmittedQuery" })
        return key === "Enter"
      }}
    />
    <IconButton icon="forward" label="Envoyer" onClick={() => send({ _tag: "SubmittedQuery" })} />
  </div>
)

const MOST_APPS = 3

/**
 * Follows the query as it is typed, without a submission; blank text gives no rows at all.
 */
const MatchingApps = ({ place, model: { query } }: Props) =>
  query.trim() === ""
    ? null
    : searchMakerApps(query)
        .slice(0, MOST_APPS)
        .map((app) => (
          <LinkRow
            key={app.title}
            title={app.title}
            detail={app.detail}
            icon={appPicture(app)}
            click={() => openLink(place, app.url)}
          />
        ))

export const SearchPanel = (props: Props) => (
  <>
    <SearchForm query={props.model.query} placeholder="Client, document…" send={props.send} />
    <MatchingApps {...props} />
    <ResultList place={props.place} results={props.model.results} send={props.send} />
  </>
)

const UserCard = ({ person }: { readonly person: Person }) => {
  const name = nameOf(person)
  // Empty parts go before joining, so a person without a role shows the organisation with no
  // trailing dot.
  const about = [person.organisation, person.role].filter((part) => part !== "").join(" · ")
  return (
    <div class="person" title={`${name} ${about}`}>
      <span aria-hidden="true">{initialsOf(name)}</span>
      <div>
        <b>{name}</b>
        <small>{about}</small>
      </div>
    </div>
  )
}

export const SitesPanel = ({ place, model, send }: Props) => {
  const { person, query, results, spaces } = model
  // The known spaces stand in for results until the user types or asks for something: one letter
  // fills `query`, and checking the connection moves `results` to Waiting. Clearing the field
  // brings the list back, since typing also resets the results to None.
  const isUntouched = results._tag === "None" && query === "" && spaces.length > 0
  return (
    <>
      {person === null ? null : <UserCard person={person} />}
      <div class="choices">
        <LinkButton place={place} url={directoryPage}>
          Entreprises et sites
        </LinkButton>
        <Button onClick={() => send({ _tag: "Asked", request: { op: "Check", text: "" } })}>
          Vérifier la connexion
        </Button>
      </div>
      <SearchForm query={query} placeholder="Nom du site…" send={send} />
      <ResultList
        spaces
        place={place}
        results={isUntouched ? { _tag: "Rows", rows: spaces.map(spaceRow) } : results}
        send={send}
      />
      {note("Le cadenas crée un profil séparé avec sa propre connexion.")}
    </>
  )
}
