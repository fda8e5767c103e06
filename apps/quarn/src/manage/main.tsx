/*
 * Draws the demo page from the model and turns presses into messages for `update`. The week is
 * filtered first, and the route is then looked up in what is left, which decides between the home
 * view and the detail of one place. The footer with the status and the two buttons stays in both.
 * Nothing here changes the model directly.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Send } from "@ferrune/interface/runtime"
import { render } from "preact"
import { PageHeader } from "../page/header.tsx"
import { openPage } from "../page/host.ts"
import { Detail, titleOf } from "./detail.tsx"
import { type Message, type Model, start, update } from "./page.ts"
import { type Place, placeOf } from "./routes.ts"
import { FILTERS, type Filter, filteredWeek } from "./week.ts"
import { WeekPanel } from "./week-panel.tsx"

const Hero = ({ place }: { readonly place: Place | undefined }) => (
  <header class="hero">
    <p class="space">MON ESPACE</p>
    <h1>{place === undefined ? "Bonjour, Camille" : titleOf(place)}</h1>
    <p class="soft">
      {place === undefined ? "Retrouvez vos priorités et les conversations à suivre." : "Aperçu de la semaine"}
    </p>
  </header>
)

const Filters = ({ current, send }: { readonly current: Filter; readonly send: Send<Message> }) => (
  <nav class="segmented">
    {FILTERS.map((filter) => (
      <button
        key={filter}
        type="button"
        aria-pressed={filter === current}
        onClick={() => send({ _tag: "ChoseFilter", filter })}
      >
        {filter}
      </button>
    ))}
  </nav>
)

const Page = ({ model, send }: { readonly model: Model; readonly send: Send<Message> }) => {
  const week = filteredWeek(model.week, model.filter)
  // Must use the filtered week: with the filter on messages, the tasks route finds nothing and the
  // page shows home.
  const place = placeOf(model.route, week)
  // An empty route leads home, as no place has it.
  const go = (route: string) => send({ _tag: "Went", route })
  // Tells missing parts from empty ones. Parts with a count of 0 are still drawn by the panel,
  // which draws nothing only when both are missing.
  const isEmpty = week.tasks === undefined && week.unread === undefined
  return (
    <>
      <Hero place={place} />
      {place === undefined ? (
        <>
          <Filters current={model.filter} send={send} />
          <WeekPanel week={week} go={go} />
          {isEmpty ? <p class="soft">Aucune rubrique disponible.</p> : null}
        </>
      ) : (
        <Detail place={place} go={go} />
      )}
      <footer>
        <span role="status">{model.status}</span>
        <Button onClick={() => send({ _tag: "ClickedReset" })}>Réinitialiser</Button>
        <Button primary onClick={() => send({ _tag: "ClickedRefresh" })}>
          Actualiser la démo
        </Button>
      </footer>
      <p class="soft">Données fictives · Simulation dans ce navigateur.</p>
    </>
  )
}

const ManageDemo = component<{}, Model, Message>({
  name: "ManageDemo",
  // Starts without a command, so no answer is asked for until the refresh button is pressed.
  init: () => [start],
  update,
  view: (model, send) => (
    <>
      <PageHeader subtitle="Manage">
        <span class="pill">DÉMO</span>
      </PageHeader>
      <main>
        <Page model={model} send={send} />
      </main>
    </>
  ),
})

// `openPage` runs as an argument, hence before anything is drawn. Its observer is then in place to
// notice the first element and tell the host.
render(<ManageDemo />, openPage())
