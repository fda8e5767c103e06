import { noteUsersText } from "../keyboard/users-text.ts"
import { reportActivity } from "./activity.ts"
import { describeMenus } from "./context-menu.ts"
import { installDriver } from "./driver.ts"
import { tellObjections } from "./leaving.ts"
import { leaveOutForeignFrames } from "./printing.ts"
import { findWords } from "./words.ts"

/** Tells what the user does there. Keys are the affair of other scripts (`foreign-document.ts`). */
const reportUser = (): void => {
  const { listen, on, push } = ferrune
  let isPrograms = false
  /** What follows from a program's act is the program's, until the user does something here. */
  let isUsersTurn = false
  on("programActs", (isActing) => {
    isPrograms = isActing
    isUsersTurn = false
  })
  const noteTyping = noteUsersText(() => isUsersTurn)
  const act = ({ isTrusted, timeStamp }: Event, by: "Keyboard" | "Pointer"): void => {
    if (!isTrusted || isPrograms) return
    if (by === "Pointer") push("acted", true)
    if (by === "Pointer" || !isUsersTurn) push("pressed", { at: Date.now() - performance.now() + timeStamp, by })
    isUsersTurn = true
  }
  for (const type of ["mousedown", "drop"]) listen(window, type, (event: Event) => act(event, "Pointer"))
  listen(window, "keydown", (event: KeyboardEvent) => {
    act(event, "Keyboard")
    if (!event.isTrusted || isPrograms) return
    noteTyping(event)
    if (event.key === "Enter" || event.key === " ") push("acted", true)
  })
}

/** The document's own script hears of it there (`places.ts` of the extensions runtime). */
const passStepsOn = (): void =>
  ferrune.on("stepped", (place) => {
    visualViewport?.dispatchEvent(new CustomEvent("ferrunestepped", { detail: JSON.stringify(place) }))
  })

/** `foreign-document.ts` sends an event of its own in the user's place, and says whether a menu is due. */
const isAnyones = () => true

/** All that runs in the page of an extension that lies above a page's own frame, in a world of our own. */
installDriver()
reportActivity()
reportUser()
tellObjections()
leaveOutForeignFrames()
passStepsOn()
describeMenus(isAnyones)
findWords(isAnyones)
