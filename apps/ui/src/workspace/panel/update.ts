/*
 * Decides what each message does to the panel's model and which commands follow. A step holds the
 * new model, its commands if there are some, and at times a `LearntSpace` report; `begin` gives
 * the first step and `update` the later ones. `requests` numbers what the user asks for and also
 * rises when the panel or the query changes, so that a late reply no longer matches; polls have a
 * count of their own. A panel chosen while the sidebar is hidden waits in `awaited` until
 * `ChangedPlace` tries it again.
 */
import { focusElement } from "@ferrune/interface/runtime"
import type { WorkspaceReply } from "@ferrune/protocol"
import { sendAction } from "../../bridge/index.ts"
import { assistantLine } from "../assistant-client.ts"
import { rememberedPages } from "../client/client-pages.ts"
import { directoryOf, recentChange, spaceRow, switchKey } from "../directory.ts"
import { preferenceChanges } from "../look/preferences.ts"
import { remember } from "../memory.ts"
import { sendOpenLink } from "../open-link.ts"
import { askService, pollNotices, type ServiceRequest, tellService } from "../service-client.ts"
import { captureDrafts } from "../studio/capture-draft.ts"
import type { Message } from "./message.ts"
import { type ChosenPanel, firstModel, type Model, type PanelArgs } from "./model.ts"
import { askForDirectory, followSignIn, type Step, showReply } from "./replies.ts"

export const QUERY_FIELD = "Workspace.query"
export const COMMAND_BUTTON = "Workspace.commands"
const LONGEST_QUERY = 80
const SHORTEST_QUERY = 2

const askForUpdate = assistantLine("workspace/Update")
const askForPreferences = assistantLine("workspace/Preferences")

export const begin = (args: PanelArgs): Step => {
  const { place, hasManage, known, memory } = args
  const preferences = askForPreferences(
    place,
    { op: "Preferences" },
    ({ value }) => ({ _tag: "GotPreferences", value }) as const,
  )
  const pages = remember(rememberedPages(memory, place, known, true))
  const first = firstModel(args)
  // A draft found for this place brings the Agency panel back at once. Taking only the model from
  // that step loses nothing, because choosing Agency yields no commands.
  const [model] = captureDrafts.find(place) === undefined ? [first] : choosePanel(first, { name: "Agency" }, args)
  return [model, [pages, preferences, ...(hasManage ? [askForDirectory(place)] : [])]]
}

/**
 * Clearing `polling` for a feed makes the `GotPoll` branch ignore the answer of a poll already
 * sent.
 */
const ask = (model: Model, request: ServiceRequest, { place }: PanelArgs): Step => {
  // With `requests` at 4, this request goes out as 5. Typing or closing the panel then moves the
  // count to 6, and `GotReply` drops the reply numbered 5.
  const number = model.requests + 1
  return [
    // A poll that is under way would tell the same again.
    {
      ...model,
      requests: number,
      results: { _tag: "Waiting" },
      polling: request.op === "Feed" ? false : model.polling,
    },
    [askService(place, request, (reply) => ({ _tag: "GotReply", number, request, reply }))],
  ]
}

const submit = (model: Model, args: PanelArgs): Step => {
  const text = model.query.trim()
  const op = model.panel?.name === "Sites" ? "Sites" : "Search"
  // Measured after trimming: "a " counts as one character and gets the hint instead of a request.
  if (text.length >= SHORTEST_QUERY) return ask(model, { op, text }, args)
  return [{ ...model, results: { _tag: "Text", text: "Saisissez au moins deux caractères." } }]
}

const choosePanel = (model: Model, chosen: ChosenPanel, args: PanelArgs): Step => {
  // Nothing opens in a hidden sidebar. The choice is kept instead, and a later one replaces it.
  if (!args.sidebarVisible) return [{ ...model, awaited: chosen }]
  const { name, text = "", picture } = chosen
  // Rises even when the same panel is chosen again, so each opening can be told from the one
  // before.
  const openings = model.openings + 1
  const isSearch = name === "Sites" || name === "Search"
  // The two searches put the text in the field, cut to the length the field itself allows; for
  // other panels it stays in `panel.text` alone.
  const query = isSearch ? text.slice(0, LONGEST_QUERY) : ""
  const opened: Model = {
    ...model,
    panel: { name, text, picture, opening: openings },
    awaited: null,
    openings,
    query,
    requests: model.requests + 1,
    results: { _tag: "None" },
  }
  if (name === "Feed") return ask(opened, { op: "Feed", text: "" }, args)
  if (!isSearch) return [opened]
  // A search opened with text is submitted straight away, one without it only opens. The field
  // gets the focus in both cases.
  const [next, commands = []] = query === "" ? [opened] : submit(opened, args)
  return [next, [...commands, focusElement(QUERY_FIELD)]]
}

/**
 * Raises `requests` although nothing is asked, so a reply still under way is dropped rather than
 * filling the next panel.
 */
const closePanel = (model: Model): Model => ({
  ...model,
  panel: null,
  requests: model.requests + 1,
  results: { _tag: "None" },
})

/**
 * Unlike a plain choice, this also brings up a hidden sidebar, and the panel waits in `awaited`
 * meanwhile. The action is a toggle, so it must not be sent while the sidebar shows.
 */
const callPanel = (model: Model, called: ChosenPanel, args: PanelArgs): Step => {
  const [next, commands = []] = choosePanel(model, called, args)
  return [next, args.sidebarVisible ? commands : [...commands, sendAction("ToggleSidebar")]]
}

const changedPlace = (model: Model, drawing: boolean, { place, known, memory }: PanelArgs): Step => {
  const { tab, url, tabs } = place
  const pages = remember(rememberedPages(memory, place, known, false))
  const { watched, seen, panel } = model
  // A watch lasts only while its tab is still at the address it started on; navigating or closing
  // that tab ends it.
  const isThere = watched !== null && tabs.some(({ id, url }) => id === watched.tab && url === watched.url)
  const following = isThere ? model : { ...model, watched: null }
  // A change to other tabs, or to anything else but the shown tab and address, leaves the panel
  // alone.
  if (seen.tab === tab && seen.url === url) return [following, [pages]]
  const next = { ...following, seen: { tab, url } }
  if (panel?.name === "Ask" || panel?.name === "Commands") return [closePanel(next), [pages]]
  // On a new page the Agency panel starts over under a new `opening`, except while drawing in the
  // same tab, where it stays as it is.
  if (panel?.name !== "Agency" || (drawing && seen.tab === tab)) return [next, [pages]]
  const openings = model.openings + 1
  return [{ ...next, openings, panel: { name: "Agency", text: "", opening: openings } }, [pages]]
}

const gotPoll = (model: Model, reply: WorkspaceReply, args: PanelArgs): Step => {
  const counted = { ...model, polling: false, unread: reply.unread }
  // While a request waits, a poll updates the count but not the list, which would otherwise
  // replace the Waiting state before the reply comes.
  const isShown = model.panel?.name === "Feed" && model.results._tag !== "Waiting"
  const shown: Step = isShown ? showReply(counted, { op: "Feed", text: "" }, reply, args) : [counted]
  return followSignIn(shown, reply, args, true)
}

const gotDirectory = (model: Model, value: string | undefined, { place, known, memory }: PanelArgs): Step => {
  // A directory that arrives after signing out must not bring the person and spaces back.
  if (model.signedOut) return [model]
  const { person = null, spaces = [] } = directoryOf(value) ?? {}
  const recent = remember(recentChange(memory, place.profile, place.scope))
  // Looked up only for a space that is not known yet; without a match `row` is undefined and
  // nothing is reported.
  const space = known === undefined ? spaces.find(({ key }) => key === place.scope) : undefined
  const row = space && { ...spaceRow(space), title: space.name }
  return [{ ...model, person, spaces }, [recent], row && { _tag: "LearntSpace", scope: place.scope, row }]
}

const storedPreferences = (value: string | undefined, profile: string) => {
  if (value === undefined) return {}
  // Text that is not valid JSON counts as no changes, instead of an exception that would stop the
  // update.
  try {
    return preferenceChanges(profile, JSON.parse(value))
  } catch {
    return {}
  }
}

export const update = (model: Model, message: Message, args: PanelArgs): Step => {
  const { place } = args
  switch (message._tag) {
    case "ChangedPlace": {
      const [next, commands = []] = changedPlace(model, message.drawing === true, args)
      // This is where a panel that waited for the sidebar gets its next try; the commands of both
      // steps are kept, those of the place first.
      if (next.awaited === null) return [next, commands]
      const [opened, openings = []] = choosePanel(next, next.awaited, args)
      return [opened, [...commands, ...openings]]
    }
    case "ChosePanel":
      return choosePanel(model, message, args)
    case "CalledPanel":
      return callPanel(model, message, args)
    case "ClosedPanel":
      return [closePanel(model), model.panel?.name === "Commands" ? [focusElement(COMMAND_BUTTON)] : []]
    case "TypedQuery":
      // Old results go with the query they answered, and the raised number shuts out a reply to
      // it.
      return [{ ...model, query: message.query, requests: model.requests + 1, results: { _tag: "None" } }]
    case "SubmittedQuery":
      return submit(model, args)
    case "Asked":
      // A second click while waiting does nothing. A submitted query, by contrast, takes the place
      // of the request under way.
      return model.results._tag === "Waiting" ? [model] : ask(model, message.request, args)
    case "GotReply": {
      const { number, request, reply } = message
      if (number !== model.requests) return [model]
      if (reply === null) return [{ ...model, results: { _tag: "Text", text: "Connexion impossible." } }]
      const isCount = request.op === "Feed" || request.op === "Check"
      // The reply to a search leaves the unread count as it was.
      const counted = isCount ? { ...model, unread: reply.unread } : model
      return followSignIn(showReply(counted, request, reply, args), reply, args, false)
    }
    case "DuePoll": {
      if (model.polling || model.results._tag === "Waiting") return [model]
      const number = model.polls + 1
      const poll = pollNotices(place, (reply) => ({ _tag: "GotPoll", number, reply }) as const)
      return [{ ...model, polls: number, polling: true }, [poll]]
    }
    case "GotPoll": {
      const { number, reply } = message
      return model.polling && number === model.polls && reply !== null ? gotPoll(model, reply, args) : [model]
    }
    case "DueUpdateCheck":
      return [model, [askForUpdate(place, { op: "Update" }, (reply) => ({ _tag: "GotUpdateCheck", reply }))]]
    case "GotUpdateCheck":
      return [{ ...model, updateReady: message.reply.ok && !!message.reply.value }]
    case "GotPreferences":
      return [model, [remember(storedPreferences(message.value, place.profile))]]
    case "GotDirectory":
      return gotDirectory(model, message.value, args)
    case "ChoseRow": {
      const { row } = message
      const open = sendOpenLink(place, row.url)
      // Only a row chosen in Sites whose address holds a switch key closes the panel and reports
      // the space; other rows just open.
      const scope = model.panel?.name === "Sites" ? switchKey(row.url) : ""
      return scope === "" ? [model, [open]] : [closePanel(model), [open], { _tag: "LearntSpace", scope, row }]
    }
    case "ChoseIsolation":
      return [model, [tellService(place, { op: "Isolate", text: `${message.key} ${message.title}` })]]
    case "StartedWatch":
      return [{ ...model, watched: { tab: place.tab, url: place.url } }]
    case "EndedWatch":
      return [{ ...model, watched: null }]
    default:
      return message satisfies never
  }
}
