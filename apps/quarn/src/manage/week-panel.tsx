/*
 * Draws the week on the home view, in one of three forms. Without any part there is nothing, with
 * only zero counts there is a compact panel, and otherwise there is a card for each part present.
 * All of them lead on through route links, so the panel keeps no state and only reports where to
 * go.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import { type Go, RouteLink } from "./route-link.tsx"
import { routeOfRoom, TASKS, UNREAD } from "./routes.ts"
import { countLabel, formatCount, type Week, type WeekTasks, type WeekUnread, weekSummary } from "./week.ts"

/**
 * The panels name themselves by this `id`. Only one form is drawn at a time, so it stays unique on
 * the page.
 */
const Heading = ({ week }: { readonly week: Week }) => (
  <header>
    <h2 id="wh-week-title">Cette semaine</h2>
    <p class="soft">{weekSummary(week)}</p>
  </header>
)

/**
 * Both lists are empty here, but each part that is present keeps its link.
 */
const CompactPanel = ({ week, go }: { readonly week: Week; readonly go: Go }) => (
  <section class="wh-week wh-week-compact card" aria-labelledby="wh-week-title">
    <Heading week={week} />
    <nav aria-label="Détails de la semaine">
      {week.tasks === undefined ? null : (
        <RouteLink go={go} route={TASKS} class="button">
          Voir les tâches {glyphIcon("forward")}
        </RouteLink>
      )}
      {week.unread === undefined ? null : (
        <RouteLink go={go} route={UNREAD} class="button">
          Voir les messages {glyphIcon("forward")}
        </RouteLink>
      )}
    </nav>
  </section>
)

/**
 * Both cards say `Tout voir`, so the label adds `of` to tell them apart for a screen reader.
 */
const CardHeading = ({ go, route, title, of }: Record<"route" | "title" | "of", string> & { readonly go: Go }) => (
  <header>
    <h3>{title}</h3>
    <RouteLink go={go} route={route} class="ink link" label={`Tout voir : ${of}`}>
      Tout voir {glyphIcon("forward")}
    </RouteLink>
  </header>
)

/**
 * Each row leads to the whole task list, as a single task has no route. The last link makes up for
 * rows not listed: a count of 60 with 50 rows gives `Et 10 autres tâches`.
 */
const TasksCard = ({ tasks: { count, rows }, go }: { readonly tasks: WeekTasks; readonly go: Go }) => (
  <section class="card">
    <CardHeading go={go} route={TASKS} title="À rendre cette semaine" of="mes tâches" />
    {rows.length === 0 ? <p class="soft">Rien à rendre d’ici dimanche.</p> : null}
    {rows.map(({ id, late, kind, subject, when }) => (
      <RouteLink key={id} go={go} route={TASKS} class={`ink entry ${late ? "late" : ""}`} label={subject}>
        <span class="ring" />
        <span class="kind soft">{kind}</span>
        <span class="subject">{subject}</span>
        <span class="when">{late ? `En retard · ${when}` : when}</span>
      </RouteLink>
    ))}
    {count > rows.length ? (
      <RouteLink go={go} route={TASKS} class="ink link">
        Et {countLabel(count - rows.length, "autre tâche", "autres tâches")}
      </RouteLink>
    ) : null}
  </section>
)

/**
 * Each row leads to its own room. The badge shows a bare number, so its label spells out the unit,
 * and the `img` role has it read as one thing. An empty `when` is valid and gets no element.
 */
const UnreadCard = ({ unread: { rooms }, go }: { readonly unread: WeekUnread; readonly go: Go }) => (
  <section class="card">
    <CardHeading go={go} route={UNREAD} title="Non lus" of="messages non lus" />
    {rooms.length === 0 ? <p class="soft">Vous êtes à jour : aucun message non lu.</p> : null}
    {rooms.map((room) => (
      <RouteLink key={room.id} go={go} route={routeOfRoom(room)} class="ink entry" label={room.title}>
        {glyphIcon("chat")}
        <span class="subject">{room.title}</span>
        <span class="badge" role="img" aria-label={countLabel(room.unread, "message non lu", "messages non lus")}>
          {formatCount(room.unread)}
        </span>
        {room.when === "" ? null : <span class="when">{room.when}</span>}
      </RouteLink>
    ))}
  </section>
)

export const WeekPanel = ({ week, go }: { readonly week: Week; readonly go: Go }) => {
  const { tasks, unread } = week
  const parts = [tasks, unread].filter((part) => part !== undefined)
  if (parts.length === 0) return null
  // Every part present must be at 0. If one has something, the other still gets its card, with a
  // line saying that it is empty.
  if (parts.every(({ count }) => count === 0)) return <CompactPanel week={week} go={go} />
  return (
    <section class="wh-week" aria-labelledby="wh-week-title">
      <Heading week={week} />
      <div class={parts.length === 1 ? "wh-week-single" : ""}>
        {tasks === undefined ? null : <TasksCard tasks={tasks} go={go} />}
        {unread === undefined ? null : <UnreadCard unread={unread} go={go} />}
      </div>
    </section>
  )
}
