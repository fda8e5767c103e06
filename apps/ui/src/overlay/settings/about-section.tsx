/*
 * Draws the About section: mark and version, a credits row and a button for the shortcuts. The
 * browser's own version comes from `shown`, but that of Chromium is read from the page's user
 * agent.
 */
import { markIcon, shortcutText, systemWindowButtons } from "@ferrune/interface/kit"
import { ActionButton, type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"

const chromiumVersion = (): string => /Chrom(?:e|ium)\/(\d+)/.exec(navigator.userAgent)?.[1] ?? ""

const credits = (): string =>
  `MIT licence. Runs on Chromium ${chromiumVersion()}. Its icons are Lucide’s (ISC licence), its letters Inter (Open Font License).`

export const AboutSection = ({ shown, send }: SectionProps) => (
  <>
    <div class="about">
      {markIcon()}
      <div>
        <h3>Ferrune Browser</h3>
        <p class="soft">Version {shown.update.version}</p>
      </div>
    </div>
    <SettingsGroup title="Local build">
      <SettingsRow label="Ferrune Browser" detail={`${credits()} Automatic updates are disabled.`}>
        {null}
      </SettingsRow>
    </SettingsGroup>
    <SettingsGroup title="Help">
      <SettingsRow
        label="Keyboard shortcuts"
        detail={`Press ${shortcutText("⌘/", systemWindowButtons(shown))} to search all shortcuts.`}
      >
        <ActionButton id="ShowShortcuts" label="Show" shown={shown} send={send} />
      </SettingsRow>
    </SettingsGroup>
  </>
)
