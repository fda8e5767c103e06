/*
 * Draws the page of a single place: the tasks, the unread rooms or one room, with a button back
 * home. The tag of the place decides both the title and the lines. Rooms in the unread list are
 * links that lead on to the room's own place, while tasks are plain lines.
 */
import { Button } from "@ferrune/interface/kit"
import { type Go, RouteLink } from "./route-link.tsx"
import { type Place, routeOfRoom } from "./routes.ts"

export const titleOf = (place: Place): string => {
  if (place._tag === "Room") return place.room.title
  return place._tag === "Tasks" ? "Mes tâches" : "Messages non lus"
}

const Lines = ({ place, go }: { readonly place: Place; readonly go: Go }) => {
  switch (place._tag) {
    case "Room": {
      const { unread, when } = place.room
      // French keeps the singular for 0 and 1: `1 message non lu`, but `2 messages non lus`.
      const plural = unread > 1 ? "s" : ""
      return (
        <p class="entry">
          <span class="subject">{`${unread} message${plural} non lu${plural}`}</span>
          <span class="when">{when}</span>
        </p>
      )
    }
    case "Tasks":
      return place.tasks.rows.map(({ id, kind, subject, when, late }) => (
        <p key={id} class={`entry ${late ? "late" : ""}`}>
          <span class="kind soft">{kind}</span>
          <b class="subject">{subject}</b>
          <span class="when">{when}</span>
        </p>
      ))
    case "Unread":
      return place.unread.rooms.map((room) => (
        <RouteLink key={room.id} go={go} route={routeOfRoom(room)} class="ink entry">
          <b class="subject">{room.title}</b>
          <span class="badge">{room.unread}</span>
        </RouteLink>
      ))
    default:
      // Fails type checking when a new kind of place has no case above.
      return place satisfies never
  }
}

/**
 * Looks at the listed rows, not at the totals. A room always has its one line, so it is never
 * empty.
 */
const isEmpty = (place: Place): boolean =>
  (place._tag === "Tasks" && place.tasks.rows.length === 0) ||
  (place._tag === "Unread" && place.unread.rooms.length === 0)

export const Detail = ({ place, go }: { readonly place: Place; readonly go: Go }) => (
  <>
    <Button onClick={() => go("")}>Retour à l’accueil</Button>
    <section class="card">
      <Lines place={place} go={go} />
      {isEmpty(place) ? <p class="soft">Vous êtes à jour.</p> : null}
    </section>
  </>
)
