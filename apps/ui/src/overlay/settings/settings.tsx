/*
 * Draws the settings dialog and joins it to its model as a layer. The browser state opens it,
 * through shows; presses in the tabs, the panel and the sections go out by send, update answers
 * with a new model, and view draws that. The navigation and the panel both follow model.section,
 * so they change together. Escape is caught here ahead of the dialog for as long as there is
 * something to take back.
 */
import { Dialog, glyphIcon, markIcon, profileGlyph, sheetCloseButton } from "@ferrune/interface/kit"
import { named, onDocument } from "@ferrune/interface/runtime"
import type { SettingsSection } from "@ferrune/protocol"
import type { ComponentType } from "preact"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { AboutSection } from "./about-section.tsx"
import { AgentsSection } from "./agents-section.tsx"
import { AppearanceSection } from "./appearance-section.tsx"
import { ExtensionsSection } from "./extensions/index.tsx"
import { GeneralSection } from "./general-section.tsx"
import type { Own, SettingsMessage } from "./message.ts"
import { PrivacySection } from "./privacy-section.tsx"
import { ProfilesSection } from "./profiles-section.tsx"
import type { SectionProps } from "./rows.tsx"
import { indexOfSection, SETTINGS_SECTIONS } from "./sections.ts"
import { commitName, followed, opened, remembers, stepBack, tabOf, UNTOUCHED, update } from "./update.ts"

type Props = LayerProps<Own, SettingsMessage>

/**
 * The Record makes a section without a component a type error.
 */
const contents: Readonly<Record<SettingsSection, ComponentType<SectionProps>>> = {
  General: GeneralSection,
  Appearance: AppearanceSection,
  Profiles: ProfilesSection,
  Privacy: PrivacySection,
  Agents: AgentsSection,
  About: AboutSection,
  // The extensions part gets only its own pages, not the whole of Own.
  Extensions: ({ shown, own, send }) => <ExtensionsSection shown={shown} pages={own.extensions} send={send} />,
}

/**
 * Only the chosen tab is in the Tab order, and the arrow keys move among the rest. named gives
 * each button the name that focusElement looks for after such a step. --at hands the index of the
 * chosen tab to the styles.
 */
const sectionTabs = ({ model, send }: Props) => {
  const pressed = (event: KeyboardEvent) => {
    // Other keys keep their usual effect. For the two arrows it is prevented, or the press could
    // scroll as well as step.
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return
    event.preventDefault()
    send({ _tag: "PressedSectionKey", key: event.key })
  }
  return (
    <div
      class="sections"
      role="tablist"
      aria-orientation="vertical"
      aria-label="Paramètres"
      style={{ "--at": String(indexOfSection(model.section)) }}
    >
      {SETTINGS_SECTIONS.map(({ section, glyph, tint, name }) => (
        <button
          key={section}
          {...named(tabOf(section))}
          type="button"
          class="ink"
          role="tab"
          id={`settings-tab-${section}`}
          aria-controls="settings-panel"
          aria-selected={section === model.section}
          aria-label={name}
          title={name}
          tabIndex={section === model.section ? 0 : -1}
          onClick={() => send({ _tag: "ClickedSection", section })}
          onKeyDown={pressed}
        >
          <span class={`tile tile-${tint}`}>{glyphIcon(glyph)}</span>
          {name}
        </button>
      ))}
    </div>
  )
}

/**
 * Shows nothing while the active id matches no profile in the state. A press goes to the Profiles
 * section and doesn't switch profiles.
 */
const activeProfile = ({ shown, send }: Props) => {
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)
  if (profile === undefined) return null
  return (
    <button
      type="button"
      class="row ink"
      title={`Profils · ${profile.name}`}
      aria-label={`Profils, profil actif ${profile.name}`}
      onClick={() => send({ _tag: "ClickedSection", section: "Profiles" })}
    >
      {profileGlyph(profile)}
      <span class="label">{profile.name}</span>
    </button>
  )
}

/**
 * The key on the scrolling part makes Preact build it anew for each section, so neither a scroll
 * position nor a component's local state carries over. The lang attributes tell a screen reader
 * how to speak: the panel is marked English, its heading and the Profiles section French.
 */
const panel = ({ model, shown, send }: Props) => {
  const { section } = model
  const Content = contents[section]
  return (
    <div class="panel" lang="en" id="settings-panel" role="tabpanel" aria-labelledby={`settings-tab-${section}`}>
      <header>
        <span lang="fr">{SETTINGS_SECTIONS[indexOfSection(section)]?.name}</span>
        {sheetCloseButton(() => send({ _tag: "ClickedClose" }))}
      </header>
      <div key={section} class="scroll" lang={section === "Profiles" ? "fr" : undefined}>
        <Content shown={shown} own={model} send={send} />
      </div>
    </div>
  )
}

/**
 * An Escape inside an open list is for closing that list. closest also finds the select when the
 * target is an option in it, and the instanceof check is needed because an event target need not
 * be an Element.
 */
const isInOpenList = ({ target }: Event): boolean => target instanceof Element && target.closest("select:open") !== null

// It comes before the dialog's own, so that one press takes one step.
const takesBack = onDocument(
  "keydown",
  (event) =>
    event.key === "Escape" && !event.isComposing && !isInOpenList(event) ? ({ _tag: "TookBack" } as const) : undefined,
  { capture: true, preventDefault: true },
)

export const Settings = defineLayer<Own, SettingsMessage>({
  name: "Settings",
  class: "settings-layer",
  // Another overlay, or none, gives null, and then the layer has nothing to show.
  shows: ({ overlay }) => (overlay?._tag === "Settings" ? "settings" : null),
  exitMillis: 120,
  initial: UNTOUCHED,
  opened,
  followed,
  remembers,
  closed: commitName,
  update,
  // The listener exists only while stepBack has something to give. It prevents the default of
  // Escape, so if it stayed on with nothing left to take back, it would keep the key from the
  // dialog.
  subscriptions: (model) => (stepBack(model) === null ? [] : [takesBack]),
  view: (props) => (
    <Dialog label="Paramètres" lang="fr" class="settings" leaving={!props.open}>
      <nav aria-label="Paramètres">
        <header>
          {markIcon()}
          Paramètres
        </header>
        {sectionTabs(props)}
        {activeProfile(props)}
      </nav>
      {panel(props)}
    </Dialog>
  ),
})
