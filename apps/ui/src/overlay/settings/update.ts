/*
 * Holds the rules of the settings model: a message or a new browser state gives the next model
 * and, where needed, commands. The settings themselves aren't stored here: a choice goes out as a
 * command and shows once the browser state has it. What the model keeps is the section and
 * unfinished things such as drafts. update hands a message to change only when there is a browser
 * state, while opened, followed, remembers and commitName serve the layer as it opens, changes and
 * closes.
 */
import { focusElement } from "@ferrune/interface/runtime"
import type { BrowserState, SettingsSection, ShellCommand } from "@ferrune/protocol"
import { sendAction, sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"
import { clearStepAfter, NOT_CLEARING, updateClearing } from "./clearing.ts"
import { FIRST_PAGE, followExtensions, stepBackInPages, updateExtensions } from "./extensions/update.ts"
import type { Own, SettingsMessage } from "./message.ts"
import { presetEngine, searchTemplateDraft, templateState } from "./search-template.ts"
import { indexOfSection, steppedSection } from "./sections.ts"

type Model = LayerModel<Own>
type Step = LayerNext<Own, SettingsMessage>

/**
 * Serves as the layer's first state and as the base of each new opening. A null draft means
 * nothing is being typed, which is not the same as an empty text.
 */
export const UNTOUCHED: Own = {
  ...NOT_CLEARING,
  section: "General",
  searchDraft: null,
  nameDraft: null,
  extensions: FIRST_PAGE,
}

/**
 * The tab button is registered under this name, so the view and update must build it alike for
 * focusElement to find it.
 */
export const tabOf = (section: SettingsSection): string => `Settings.section.${section}`

const requestedIn = ({ overlay }: BrowserState): SettingsSection | null => {
  const section = overlay?._tag === "Settings" ? overlay.section : null
  // null passes through as no request. A section missing from the table, with index -1, becomes
  // General, so that there is a tab to select and focus.
  return section === null || indexOfSection(section) >= 0 ? section : "General"
}

/** It opens where the user left it, unless a section is asked for. */
export const opened = (state: BrowserState, before: Model) => {
  // All else starts afresh, so a draft or an open confirmation from last time is gone; only
  // clearing and the extensions' input come over.
  const section = requestedIn(state) ?? before.section
  return [
    { ...UNTOUCHED, section, clearing: before.clearing, extensions: { ...FIRST_PAGE, input: before.extensions.input } },
    [focusElement(tabOf(section))],
  ] as const
}

/** Closed, it keeps what was typed but for a profile's name, which is sent. */
export const remembers = (before: Model): Own => ({ ...before, nameDraft: null })

/**
 * No draft counts as not saved. Spaces around the text don't matter, since templateState trims it.
 */
const isSaved = (browser: BrowserState, draft: string | null): boolean =>
  draft !== null && templateState(browser, draft) === "Saved"

/** A request that stays in the state doesn't undo the user's own choice of a section. */
export const followed = (model: Model, before: BrowserState): Step => {
  const { browser } = model
  if (browser === null) return [model]
  const requested = requestedIn(browser)
  // Only a change of the request moves the section. With Appearance requested before and now, a
  // user who went on to General stays there; a request that goes from none to Appearance moves to
  // Appearance.
  const section = requested === null || requested === requestedIn(before) ? model.section : requested
  // Comparing with the state before finds the moment when the template comes into use. From then
  // on the field can read it from the state, so the draft may go; a draft that matched already is
  // left alone.
  const isNowSaved = isSaved(browser, model.searchDraft) && !isSaved(before, model.searchDraft)
  return [
    {
      ...model,
      section,
      searchDraft: isNowSaved ? null : model.searchDraft,
      clearStep: clearStepAfter(model, before, browser),
      extensions: followExtensions(model.extensions, before, browser),
    },
  ]
}

const chooseEngine = (model: Model, browser: BrowserState, name: string): Step => {
  // Nothing is sent yet. The draft, which is no longer null, makes the list show Custom; it starts
  // as the template in use, or else as an empty text.
  if (name === "Custom") return [{ ...model, searchDraft: searchTemplateDraft(browser, model.searchDraft) }]
  const engine = presetEngine(name)
  // A name that matches no preset changes nothing and sends nothing.
  if (engine === null) return [model]
  return [{ ...model, searchDraft: null }, [sendCommand({ _tag: "SetSearchEngine", engine })]]
}

const saveTemplate = (model: Model, browser: BrowserState): Step => {
  const { searchDraft } = model
  if (searchDraft === null || ["Empty", "Wrong"].includes(templateState(browser, searchDraft))) return [model]
  // The template is in use already, so only the draft goes and no command is sent.
  if (isSaved(browser, searchDraft)) return [{ ...model, searchDraft: null }]
  const engine = { _tag: "Custom", template: searchDraft.trim() } as const
  // The text stays until the state has it, or its field would be gone for a moment, and the keyboard with it.
  return [model, [sendCommand({ _tag: "SetSearchEngine", engine })]]
}

export const commitName = ({ nameDraft }: Own) =>
  nameDraft === null ? [] : [sendCommand({ _tag: "RenameProfile", ...nameDraft })]

/** Each press of Escape takes back one thing; null when it closes the dialog. */
export const stepBack = (own: Own): Partial<Own> | null => {
  const { section, extensions, clearStep, searchDraft, nameDraft } = own
  // A name being typed goes first, and it is dropped here where commitName would send it.
  if (nameDraft !== null) return { nameDraft: null }
  if (extensions.removing !== null) return { extensions: { ...extensions, removing: null } }
  // The pages of the extensions count only while their section is shown, or a press would change
  // something out of sight.
  const back = section === "Extensions" ? stepBackInPages(extensions) : null
  if (back !== null) return { extensions: back }
  if (clearStep === "Confirming") return { clearStep: "Choosing" }
  return searchDraft === null ? null : { searchDraft: null }
}

const change = (model: Model, browser: BrowserState, message: SettingsMessage): Step => {
  // Leaves the model as it is, because the new value shows when the browser state brings it.
  const tell = (command: ShellCommand): Step => [model, [sendCommand(command)]]
  switch (message._tag) {
    case "ClickedSection":
      return [{ ...model, section: message.section }]
    case "PressedSectionKey": {
      const section = steppedSection(model.section, message.key)
      // The focus has to follow the choice, since the tab that was left drops out of the Tab
      // order.
      return [{ ...model, section }, [focusElement(tabOf(section))]]
    }
    case "ClickedClearRange":
    case "ClickedClearKind":
    case "ClickedClear":
    case "ClickedConfirmClear":
    case "ClickedCancelClear":
      return updateClearing(model, message)
    case "ClickedAction":
      return [model, [sendAction(message.id)]]
    case "ChangedSearchEngine":
      return chooseEngine(model, browser, message.name)
    case "UpdatedSearchTemplate":
      return [{ ...model, searchDraft: message.value }]
    case "ClickedSaveSearchTemplate":
      return saveTemplate(model, browser)
    case "TookBack":
      // stepBack gives only the fields that change, and spreading its null changes nothing.
      return [{ ...model, ...stepBack(model) }]
    case "ClickedAddressBar":
      // Choosing what is already in place sends no command; the memory saver and the app icon
      // follow the same rule.
      return message.place === browser.addressBar ? [model] : tell({ _tag: "SetAddressBar", place: message.place })
    case "ClickedWindowButtonsShown":
      return tell({ _tag: "SetWindowButtonsShown", shown: message.shown })
    case "ClickedArchiveAfter":
      return tell({ _tag: "SetArchiveAfter", after: message.after })
    case "ClickedMemorySaver":
      return message.mode === browser.memorySaver ? [model] : tell({ _tag: "SetMemorySaver", mode: message.mode })
    case "ClickedConfirmQuit":
      return tell({ _tag: "SetConfirmQuit", confirm: message.confirm })
    case "ClickedThemeMode":
      return tell({ _tag: "SetThemeMode", mode: message.mode })
    case "ChangedWindowOpacity":
      return tell({ _tag: "SetWindowOpacity", opacity: message.opacity })
    case "ClickedAppIcon":
      return message.icon === browser.appIcon ? [model] : tell({ _tag: "SetAppIcon", icon: message.icon })
    case "ClickedTheme":
      return tell({ _tag: "SelectTheme", id: message.id })
    case "ClickedDeleteTheme":
      return tell({ _tag: "DeleteTheme", id: message.id })
    case "UpdatedProfileName": {
      const { id, value: name } = message
      // The draft holds one profile at a time. Typing on in the same one sends nothing, but with
      // work drafted, a letter typed in home first sends the name for work. Without a draft
      // commitName gives an empty list, so a first letter sends nothing either.
      return [{ ...model, nameDraft: { id, name } }, model.nameDraft?.id === id ? [] : commitName(model)]
    }
    case "LeftProfileName":
      return [{ ...model, nameDraft: null }, commitName(model)]
    case "ClickedProfile":
      return tell({ _tag: "SelectProfile", id: message.id })
    case "ClickedStopAgents":
      return tell({ _tag: "StopAgents" })
    case "ClickedProfileMore":
      // The place of the menu is sent in whole numbers, so an x of 10.6 goes as 11.
      return tell({ _tag: "ShowProfileMenu", id: message.id, x: Math.round(message.x), y: Math.round(message.y) })
    // What is left belongs to the extensions, whose own update gets the pages and the browser
    // state and returns both new pages and commands.
    default: {
      const [extensions, commands] = updateExtensions(model.extensions, message, browser)
      return [{ ...model, extensions }, commands]
    }
  }
}

/**
 * Without a browser state a message is dropped, which lets change rely on having one.
 */
export const update = (model: Model, message: SettingsMessage): Step =>
  model.browser === null ? [model] : change(model, model.browser, message)
