/*
 * Lays out the general settings from the current browser state. The controls keep nothing
 * themselves: each takes its value from that state and reports a change through send, so a switch
 * moves only when a new state arrives. The rows for the engine, search and layout come from other
 * modules and get the same props.
 */
import { glyphIcon, SegmentedChoice, Switch, shortcutKeyCaps, systemWindowButtons } from "@ferrune/interface/kit"
import {
  ARCHIVE_AFTER,
  archiveAfterLabel,
  type BrowserState,
  MEMORY_SAVER,
  memorySaverDescription,
  memorySaverLabel,
} from "@ferrune/protocol"
import { EngineRows } from "./engine-rows.tsx"
import { LayoutGroup } from "./layout-group.tsx"
import { ActionButton, type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"
import { SearchRows } from "./search-rows.tsx"

/**
 * The route matters only while another browser is the default. "Settings" means the choice is made
 * in Windows Settings, so the text sends the user there instead of promising that the button does
 * it.
 */
const defaultBrowserDetail = ({ defaultBrowser, defaultBrowserRoute }: BrowserState): string => {
  if (defaultBrowser) return "Links from other apps open in Ferrune."
  return defaultBrowserRoute === "Settings"
    ? "Choose Ferrune for web links in Windows Settings."
    : "Open links from other apps in Ferrune."
}

/**
 * Once this browser is the default the button gives way to a plain mark, so there is no control
 * here to undo the choice.
 */
const defaultBrowserRow = ({ shown, send }: SectionProps) => (
  <SettingsRow label="Default browser" detail={defaultBrowserDetail(shown)}>
    {shown.defaultBrowser ? (
      <span class="settled">
        {glyphIcon("check")}
        Ferrune
      </span>
    ) : (
      <ActionButton id="MakeDefaultBrowser" label="Make default" primary shown={shown} send={send} />
    )}
  </SettingsRow>
)

/**
 * The archive and memory choices are built from the protocol's own lists, so a value added there
 * appears here without an edit. The quit switch sends the opposite of the shown value rather than
 * a bare toggle: with confirmQuit true it sends confirm: false.
 */
const TabsGroup = ({ shown, send }: SectionProps) => (
  <SettingsGroup title="Tabs and windows">
    <SettingsRow label="Archive inactive tabs after" detail="Applies to Today tabs in this profile.">
      <SegmentedChoice
        label="Archive inactive tabs after"
        options={ARCHIVE_AFTER.map((value) => ({ value, label: archiveAfterLabel(value) }))}
        current={shown.archive.after}
        message={(after) => ({ _tag: "ClickedArchiveAfter", after }) as const}
        send={send}
      />
    </SettingsRow>
    <SettingsRow label="Archive" detail="Find and reopen archived tabs.">
      <ActionButton id="ShowArchive" label="Open Archive" shown={shown} send={send} />
    </SettingsRow>
    <SettingsRow label="Memory Saver" detail={memorySaverDescription(shown.memorySaver)}>
      <SegmentedChoice
        label="Memory Saver"
        options={MEMORY_SAVER.map((value) => ({ value, label: memorySaverLabel(value) }))}
        current={shown.memorySaver}
        message={(mode) => ({ _tag: "ClickedMemorySaver", mode }) as const}
        send={send}
      />
    </SettingsRow>
    <SettingsRow label="Ask before quitting">
      {shortcutKeyCaps("⌘Q", systemWindowButtons(shown))}
      <Switch
        label="Ask before quitting"
        on={shown.confirmQuit}
        change={() => send({ _tag: "ClickedConfirmQuit", confirm: !shown.confirmQuit })}
      />
    </SettingsRow>
  </SettingsGroup>
)

/**
 * Both buttons only name an action by its id; the import itself is not done here.
 */
const ImportGroup = ({ shown, send }: SectionProps) => (
  <SettingsGroup title="Import">
    <SettingsRow
      label="Bookmarks and history"
      detail="Import from Chrome, Edge, Brave, Vivaldi or Chromium. Bookmarks become pinned tabs."
    >
      <ActionButton id="ImportBookmarks" label="Import…" shown={shown} send={send} />
    </SettingsRow>

    <SettingsRow label="Import from Arc" detail="Bring over spaces, tabs, themes, extensions and sign-ins.">
      <ActionButton id="ImportFromArc" label="Import…" shown={shown} send={send} />
    </SettingsRow>
  </SettingsGroup>
)

/**
 * The first group has no title and gathers rows from three sources, which is why the default
 * browser row is a plain function call placed beside two components.
 */
export const GeneralSection = (props: SectionProps) => (
  <>
    <SettingsGroup>
      {defaultBrowserRow(props)}
      <EngineRows {...props} />
      <SearchRows {...props} />
    </SettingsGroup>
    <LayoutGroup {...props} />
    <TabsGroup {...props} />
    <ImportGroup {...props} />
  </>
)
