/*
 * Maps a result to the parts of its row: icon, title, detail and a hint of what choosing it does.
 * It decides by the result's _tag and, where the outcome depends on it, by the palette's mode. The
 * hints have to agree with what resultCommand makes of the same result and mode, so a change to
 * one usually needs the other.
 */
import {
  faviconIcon,
  glyphIcon,
  hostLabel,
  shortcutKeyCaps,
  systemWindowButtons,
  tabLabel,
} from "@ferrune/interface/kit"
import { type BrowserState, paletteModeOf, searchEngineLabel } from "@ferrune/protocol"
import type { ComponentChildren } from "preact"
import { actionIcon } from "../action-icon.tsx"
import type { PaletteResult } from "./result.ts"

type Row = {
  readonly icon: ComponentChildren
  readonly title: string
  /**
   * Left out for providers and actions; a Go row may instead give an empty string.
   */
  readonly detail?: string
  readonly hint: ComponentChildren
}

const hint = (text: string) => <span class="hint">{text}</span>

/**
 * The default also covers a state without a palette mode, for which resultCommand opens a new tab
 * as well.
 */
const openHint = (state: BrowserState) => {
  switch (paletteModeOf(state)) {
    case "CurrentTab":
      return hint("Open")
    case "Split":
      return hint("Open in Split View")
    default:
      return hint("Open in New Tab")
  }
}

/** What the row of a result shows. */
export const resultRow = (result: PaletteResult, state: BrowserState): Row => {
  switch (result._tag) {
    case "Go": {
      const { input, url } = result
      return { icon: glyphIcon("globe"), title: input, detail: url === input ? "" : url, hint: openHint(state) }
    }
    case "Search": {
      const detail = `Search ${searchEngineLabel(state.searchEngine)}`
      return { icon: glyphIcon("search"), title: result.input, detail, hint: openHint(state) }
    }
    case "SwitchTab": {
      const { tab } = result
      // Choosing the row joins the tab to the split or selects it, by this same test of the mode.
      const does = paletteModeOf(state) === "Split" ? "Add to Split View" : "Switch to Tab"
      return { icon: faviconIcon(tab), title: tabLabel(tab), detail: hostLabel(tab.url), hint: hint(does) }
    }
    case "RestoreTab": {
      const { tab } = result
      const does = hint("Restore from Archive")
      return { icon: faviconIcon(tab), title: tabLabel(tab), detail: hostLabel(tab.url), hint: does }
    }
    case "OpenHistory": {
      const { entry } = result
      return { icon: faviconIcon(entry), title: tabLabel(entry), detail: hostLabel(entry.url), hint: openHint(state) }
    }
    case "FerruneApp": {
      // The icon's name is part of the path, so "docs" needs a docs.svg in that folder. The alt
      // text is empty because the title already names the app.
      const picture = <img src={`./ferrune/${result.icon}.svg`} width={18} height={18} alt="" />
      return { icon: picture, title: result.title, detail: hostLabel(result.url), hint: hint("Ferrune") }
    }
    case "ModProvider":
      return { icon: glyphIcon("key"), title: result.title, hint: hint("Browser extension") }
    case "ModView": {
      const opens = (
        <>
          {hint("Open command")}
          {glyphIcon("chevron-right")}
        </>
      )
      return { icon: glyphIcon("puzzle"), title: result.title, detail: result.name, hint: opens }
    }
    case "ModCommand": {
      const { title, url, name } = result
      // The mod's name takes the place of the opening hint, since title and host don't tell which
      // mod offers the link.
      return { icon: glyphIcon("puzzle"), title, detail: hostLabel(url), hint: hint(name) }
    }
    case "RunAction": {
      const { id, shortcut } = result.action
      // An action without a shortcut gets no hint at all.
      const keys = shortcut === null ? null : shortcutKeyCaps(shortcut, systemWindowButtons(state))
      return { icon: actionIcon(id), title: result.title, hint: keys }
    }
    default:
      // Fails to compile once a result has a tag without a case above.
      return result satisfies never
  }
}
