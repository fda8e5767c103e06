/*
 * Draws a row for changing the engine of the open page and, where that action is available, a
 * switch for its site. `engineTrial` drives the texts: `sameWindow` tells apart two ways of
 * working, reloading the tab with the site's cookies or opening a separate window where sign-ins
 * stay with each engine. Clicks only send actions, and the rows follow the state.
 */
import { Switch } from "@ferrune/interface/kit"
import { actionAvailable, type EngineTrial } from "@ferrune/protocol"
import { ActionButton, type SectionProps, SettingsRow } from "./rows.tsx"

const pageDetail = ({ origin, sameWindow }: EngineTrial): string => {
  // Without an origin there is no page to move, so the text says what to open first.
  if (origin === null)
    return sameWindow
      ? "Open a web page outside the private profile to change its engine."
      : "Open a web page in the default profile to try another engine."
  return sameWindow
    ? "Reload this tab in the other engine. It brings this site's cookies with it."
    : "Open this page in a separate window. Sign-ins stay with each engine."
}

/**
 * `on` compares with the engine that the switch offers, WebKit within one window and Chromium
 * otherwise. A `siteEngine` of `WebKit` is therefore on in the first case and off in the second.
 */
const siteChoice = ({ origin, sameWindow, siteEngine }: EngineTrial) =>
  sameWindow
    ? {
        label: "Open this site in WebKit",
        detail: `Pages from ${origin} open in WebKit, which plays protected video in full quality.`,
        on: siteEngine === "WebKit",
      }
    : {
        label: "Use Chromium for this site",
        detail: `Open addresses for ${origin} from the command bar in Chromium until you close this window.`,
        on: siteEngine === "Chromium",
      }

/** Which of two page engines shows the page, where the browser has two. */
export const EngineRows = ({ shown, send }: SectionProps) => {
  const { engineTrial } = shown
  if (engineTrial === undefined) return null
  const site = actionAvailable("ToggleSiteEngine", shown) ? siteChoice(engineTrial) : null
  return (
    <>
      <SettingsRow label={`Browser engine · ${engineTrial.current}`} detail={pageDetail(engineTrial)}>
        <ActionButton id="OpenInOtherEngine" shown={shown} send={send} />
      </SettingsRow>
      {site === null ? null : (
        <SettingsRow label={site.label} detail={site.detail}>
          <Switch
            label={site.label}
            on={site.on}
            change={() => send({ _tag: "ClickedAction", id: "ToggleSiteEngine" })}
          />
        </SettingsRow>
      )}
    </>
  )
}
