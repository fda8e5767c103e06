/*
 * Works out the next browser state from the current one and a command. Small helpers make the
 * common kinds of change, and `RunAction` goes on to a table of actions looked up by id. Each case
 * returns new objects for what it changes and reuses the rest, because `Documents` compares by
 * reference to find what to send; changing a tab in place would hide the change from the
 * documents. A command without a case gives back the state it came with.
 */
import {
  type BrowserState,
  backdropOf,
  evenSizes,
  type ShellCommand,
  type Tab,
  type TabId,
  type Theme,
  withEditedBackdrop,
  withMode,
} from "@ferrune/protocol"
import { withTheme } from "./initial-state.ts"
import { overlays } from "./overlays.ts"

/**
 * Only the tab with this id becomes a new object, so it alone is sent as changed. An id that no
 * tab has changes no tab.
 */
const withTab = (state: BrowserState, id: TabId, change: (tab: Tab) => Partial<Tab>): BrowserState => ({
  ...state,
  tabs: state.tabs.map((tab) => (tab.id === id ? { ...tab, ...change(tab) } : tab)),
})

/**
 * The edit goes into the shared list of themes, so it shows in each profile that wears the current
 * theme.
 */
const withChangedTheme = (state: BrowserState, change: (theme: Theme) => Theme): BrowserState => ({
  ...state,
  themes: state.themes.map((theme) => (theme.id === state.themeId ? change(theme) : theme)),
})

const toggled = <Item extends { readonly id: string; readonly collapsed: boolean }>(
  items: ReadonlyArray<Item>,
  id: string,
): ReadonlyArray<Item> => items.map((item) => (item.id === id ? { ...item, collapsed: !item.collapsed } : item))

/**
 * Spreading undefined adds nothing, so a name without an entry leaves the fields as they were.
 */
const opened = (state: BrowserState, name: string): BrowserState => ({ ...state, ...overlays[name] })

/**
 * The toast is not among these fields and stays up. Data such as `site` or `downloads` stays too,
 * without an overlay to show it.
 */
const closed = (state: BrowserState): BrowserState => ({
  ...state,
  overlay: null,
  menu: null,
  prompt: null,
  signIn: null,
  peek: null,
})

const actions: Readonly<Partial<Record<string, (state: BrowserState) => BrowserState>>> = {
  ToggleSidebar: (state) => ({ ...state, sidebarVisible: !state.sidebarVisible }),
  ResetSidebarWidth: (state) => ({ ...state, sidebarWidth: 260 }),
  CopyUrl: (state) => (state.overlay === null ? opened(state, "Toast") : state),
  // The active tab stays even if it is in Today: with a, b and c there and b active, only a and c
  // go.
  ClearToday: (state) => ({
    ...state,
    tabs: state.tabs.filter(({ zone, id }) => zone !== "Today" || id === state.activeTabId),
  }),
  EditTheme: (state) => opened(state, "ThemeEditor"),
  ShowSettings: (state) => opened(state, "Settings"),
  ShowShortcuts: (state) => opened(state, "Shortcuts"),
  ShowArchive: (state) => opened(state, "Archive"),
}

/** Roughly what the main process would make of a command, so that the preview answers to the hand. */
export const respond = (state: BrowserState, command: ShellCommand): BrowserState => {
  switch (command._tag) {
    case "SelectTab":
      return withTab({ ...state, activeTabId: command.id }, command.id, () => ({ asleep: false }))
    case "CloseTab":
    case "RemoveTab":
      // Closing the active tab selects no neighbour; closing another leaves the selection alone.
      return {
        ...state,
        tabs: state.tabs.filter(({ id }) => id !== command.id),
        activeTabId: state.activeTabId === command.id ? null : state.activeTabId,
      }
    case "SelectProfile": {
      const profile = state.profiles.find(({ id }) => id === command.id)
      if (profile === undefined || profile.id === state.activeProfileId) return state
      // The tabs of the active profile live at the top of the state, and its entry in `profiles`
      // may be out of date. They are written back to that entry before the chosen profile's tabs
      // are lifted out. Without this, a tab closed in one profile would be back after switching
      // away and returning.
      const leaving = { tabs: state.tabs, activeTabId: state.activeTabId }
      return {
        ...state,
        profiles: state.profiles.map((other) =>
          other.id === state.activeProfileId ? { ...other, ...leaving } : other,
        ),
        activeProfileId: profile.id,
        tabs: profile.tabs,
        activeTabId: profile.activeTabId,
        themeId: profile.themeId,
      }
    }
    case "ToggleTabMuted":
      return withTab(state, command.id, ({ muted }) => ({ muted: !muted }))
    case "EditTabName":
      return { ...state, renamingTab: command.id }
    case "RenameTab":
      // An empty name is stored as null, which `??` would not do. Renaming ends either way.
      return { ...withTab(state, command.id, () => ({ name: command.name || null })), renamingTab: null }
    case "EditFolderName":
      return { ...state, renamingFolder: command.id }
    case "RenameFolder": {
      const folders = state.folders.map((folder) =>
        folder.id === command.id ? { ...folder, name: command.name } : folder,
      )
      return { ...state, folders, renamingFolder: null }
    }
    case "ToggleFolderCollapsed":
      return { ...state, folders: toggled(state.folders, command.id) }
    case "ToggleGroupCollapsed":
      return { ...state, groups: toggled(state.groups, command.id) }
    case "ResizeSidebar":
      return { ...state, sidebarWidth: command.width }
    case "ResizeSplit": {
      // An empty list of sizes resets the split to even sizes for two.
      const sizes = command.sizes.length > 0 ? command.sizes : evenSizes(2)
      return { ...state, splits: state.splits.map((split) => (split.id === command.id ? { ...split, sizes } : split)) }
    }
    case "SelectTheme":
      return { ...state, ...withTheme(state, command.id) }
    case "EditTheme":
      return withChangedTheme(state, (theme) => withEditedBackdrop(theme, command.backdrop))
    case "SetThemeMode":
      return withChangedTheme(state, (theme) => withMode(theme, backdropOf(theme, state.appearance), command.mode))
    case "SetAddressBar":
      return { ...state, addressBar: command.place }
    case "CloseSidePanel":
      return { ...state, sidePanel: null }
    case "OpenPalette":
      return { ...state, overlay: { _tag: "Palette", mode: command.mode } }
    case "OpenSiteControls":
      // `opened` brings the sample `site`, and its sample anchor must then be overwritten by the
      // command's, so the order matters.
      return { ...opened(state, "SiteControls"), overlay: { _tag: "SiteControls", anchor: command.anchor } }
    case "ShowNewMenu":
      return { ...state, overlay: { _tag: "NewMenu", anchor: command.anchor } }
    case "OpenDownloads":
      return { ...state, overlay: { _tag: "Downloads", anchor: command.anchor, expanded: command.expanded } }
    case "ShowTabMenu":
    case "ShowFolderMenu":
    case "ShowProfileMenu": {
      // The three commands show the same sample menu and differ only in its position.
      const { menu = null, overlay = null } = overlays.Menu ?? {}
      return { ...state, overlay, menu: menu && { ...menu, x: command.x, y: command.y } }
    }
    case "RunAction":
      return actions[command.id]?.(state) ?? state
    case "CloseOverlay":
    case "ChooseMenuItem":
    case "DismissMenu":
    case "AnswerPermissionPrompt":
    case "AnswerSignIn":
      // The answer or chosen item is not looked at: allowing and refusing both just close.
      return closed(state)
    default:
      return state
  }
}
