/*
 * Turns messages about a site's boost into the next model and the commands to send. What needs no
 * existing boost is handled in updateBoost; the rest passes to updateExisting, and is dropped when
 * the site has no boost. A boost is not altered here: its changes leave as commands, and only a
 * draft of its code is kept in the model, tied to its boost by id.
 */
import type { Boost, BoostChange } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import type { BoostCodeEdit, BoostMessage, Own, SiteControlsMessage } from "./message.ts"

type Model = LayerModel<Own>
type Step = LayerNext<Own, SiteControlsMessage>

/** Another site's edit waits until its boost is shown again. */
export const codeEditOf = (code: BoostCodeEdit | null, boost: Boost | null): BoostCodeEdit | null =>
  code !== null && code.id === boost?.id ? code : null

const changeBoost = (boost: Boost, change: BoostChange) => sendCommand({ _tag: "ChangeBoost", id: boost.id, change })

/**
 * Goes on with the draft of this boost, or starts one where the typed text equals the text it
 * began with, so that saving it untouched changes neither css nor js.
 */
const editCode = ({ code }: Model, boost: Boost): BoostCodeEdit =>
  codeEditOf(code, boost) ?? {
    id: boost.id,
    css: boost.css,
    js: boost.js,
    fromCss: boost.css,
    fromJs: boost.js,
  }

/** What has changed since meanwhile stays as it is where nothing was typed. */
const saveCode = (model: Model, boost: Boost): Step => {
  const edit = codeEditOf(model.code, boost)
  // A draft that belongs to another boost is neither sent nor thrown away.
  if (edit === null) return [model]
  const { css, js, fromCss, fromJs } = edit
  // Spreading false adds no key, so with css typed from "a" to "b" and js untouched, the change is
  // just { css: "b" }.
  const change = { ...(css !== fromCss && { css }), ...(js !== fromJs && { js }) }
  return [{ ...model, code: null }, [changeBoost(boost, change)]]
}

const updateExisting = (model: Model, boost: Boost, message: BoostMessage): Step => {
  const change = (changes: BoostChange): Step => [model, [changeBoost(boost, changes)]]
  switch (message._tag) {
    case "ClickedBoostSwitch":
      return change({ enabled: !boost.enabled })
    case "ClickedBoostFont":
      // A font, colours or a tint chosen while the boost is off also switches it on.
      return change({ font: message.font, enabled: true })
    case "ClickedBoostColors":
      return change({ colors: message.colors, enabled: true })
    case "ClickedBoostTint":
      return change({ tint: message.tint, enabled: true })
    case "ClickedRestoreZapped":
      return change({ zaps: [] })
    case "ClickedEditCode":
      return [{ ...model, code: editCode(model, boost) }]
    case "ClickedSaveCode":
      return saveCode(model, boost)
    case "ClickedDeleteBoost":
      return [{ ...model, code: null }, [sendCommand({ _tag: "DeleteBoost", id: boost.id })]]
    default:
      return [model]
  }
}

export const updateBoost = (model: Model, message: BoostMessage): Step => {
  const boost = model.browser?.site?.boost ?? null
  switch (message._tag) {
    case "ClickedCreateBoost":
      return [model, [sendCommand({ _tag: "CreateBoost" })]]
    case "ClickedZap":
      return [model, [sendCommand({ _tag: "ZapElements" })]]
    case "UpdatedBoostCss":
      // Without a draft this stays null, so typing alone does not start one.
      return [{ ...model, code: model.code && { ...model.code, css: message.value } }]
    case "UpdatedBoostJs":
      return [{ ...model, code: model.code && { ...model.code, js: message.value } }]
    case "ClickedCloseCode":
      return [{ ...model, code: null }]
    default:
      return boost === null ? [model] : updateExisting(model, boost, message)
  }
}
