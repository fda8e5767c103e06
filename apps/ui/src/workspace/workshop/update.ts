/*
 * Holds the workshop's transitions, from the first model to each message's effect. A chosen tool
 * either shows its content at once or puts a question to the assistant, whose reply returns as
 * GotResult with the tool's title. Facts told by contents pass through the same update, and two of
 * them, Prepared and StartedWatch, become reports to the parent. While working is true the view
 * makes the controls inert.
 */
import { type Next, revealElement } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import type { Place } from "../place.ts"
import { captureDrafts } from "../studio/capture-draft.ts"
import { type Args, type Message, type Model, noContent, type Report } from "./model.ts"
import { TOOLS, WATCH_TITLE } from "./tools.ts"

type Step = Next<Model, Message, Report>

const ask = assistantLine("workshop/Tool")
const resize = assistantLine("workshop/Resize")

export const STATUS = "Workshop.status"
/** What a tool shows stands below all the buttons. */
const reveal = revealElement(STATUS, "start")

const hostOf = ({ url }: Place) => URL.parse(url)?.hostname ?? ""

const choose = (model: Model, title: string, compared: string, { place }: Args): Step => {
  // Removes the previous tool's text and content first, so that neither stands beside the new tool
  // while it loads.
  const cleared = { ...model, status: "", content: noContent, compared }
  if (title === WATCH_TITLE) return [{ ...cleared, content: { _tag: "Watch" } }, [reveal]]
  const tool = TOOLS.find((tool) => tool.title === title)
  // An unknown title changes nothing, not even what is shown now.
  if (tool === undefined) return [model]
  // A capture with a kept draft opens that picture again; a new capture would not be the one drawn
  // on.
  const drawnOn = tool.op === "Capture" ? captureDrafts.find(place)?.picture : undefined
  if (drawnOn !== undefined) return [{ ...cleared, content: { _tag: "Capture", picture: drawnOn } }]
  if (tool.op === undefined) {
    // Without an op there is no reply to wait for, so show gets an empty one that is ok.
    return [{ ...cleared, ...tool.show({ ok: true, message: "" }, { host: hostOf(place), date: "" }) }, [reveal]]
  }
  // The reply doesn't say which tool asked, so the title goes along. The date is taken when the
  // reply arrives.
  const got = (reply: AgencyReply) =>
    ({ _tag: "GotResult", title, reply, date: new Date().toLocaleDateString("fr-FR") }) as const
  return [{ ...cleared, working: true, status: "Chargement…" }, [ask(place, { op: tool.op }, got)]]
}

export const update = (model: Model, message: Message, args: Args): Step => {
  const { place } = args
  switch (message._tag) {
    case "ChoseTool":
      return choose(model, message.title, message.compared ?? "", args)
    case "GotResult": {
      const { title, reply, date } = message
      // If no tool has the title, this is undefined and the spread adds nothing, but working still
      // ends.
      const shown = TOOLS.find((tool) => tool.title === title)?.show(reply, { host: hostOf(place), date })
      return [{ ...model, ...shown, working: false }, [reveal]]
    }
    case "ChoseWidth": {
      const { width } = message
      // The model waits for the reply, so the pressed button shows a width that was really set.
      return [model, [resize(place, { op: "Resize", text: width }, (reply) => ({ _tag: "GotWidth", width, reply }))]]
    }
    case "GotWidth": {
      const { width, reply } = message
      // A failed resize tells its message and leaves the former width marked.
      return [{ ...model, status: reply.message, width: reply.ok ? width : model.width }]
    }
    case "Told":
      return [{ ...model, status: message.text }]
    case "Working":
      return [{ ...model, working: message.working }]
    case "Prepared":
      // The content stays in place, so the user can come back to it from the assistant.
      return [model, [], { _tag: "ChosePanel", name: "Ask", text: message.question, picture: message.picture }]
    case "Ended":
      return [{ ...model, status: "", content: noContent }]
    case "StartedWatch":
      // The watch itself runs elsewhere: the offer to start it goes away and the parent is told.
      return [{ ...model, content: noContent }, [], { _tag: "StartedWatch" }]
    default:
      return message satisfies never
  }
}

/**
 * With "Zint" the model stays empty and the view opens the preview. Another text is taken as a
 * tool's title, and an empty one brings back a kept capture if there is one.
 */
export const begin = (args: Args): Step => {
  const model: Model = { status: "", content: noContent, working: false, width: null, compared: "" }
  if (args.text === "Zint") return [model, [reveal]]
  if (args.text !== "") return choose(model, args.text, "", args)
  const drawnOn = captureDrafts.find(args.place)?.picture
  return [drawnOn === undefined ? model : { ...model, content: { _tag: "Capture", picture: drawnOn } }]
}
