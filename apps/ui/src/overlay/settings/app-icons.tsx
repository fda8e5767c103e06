/*
 * Shows the current application icon and a radio group of the choices in `APP_ICONS`. The default
 * button and the group both go through `choose`, which only sends a message; picture, name and
 * selection follow `shown.appIcon`, so they change once the state does.
 */
import { Button, glyphIcon, RadioOption } from "@ferrune/interface/kit"
import { APP_ICONS, type AppIcon, type Scheme } from "@ferrune/protocol"
import { type SectionProps, SettingsGroup } from "./rows.tsx"

/**
 * Made once, outside the component, in the order in which the radios are drawn.
 */
const icons = APP_ICONS.map(({ icon }) => icon)

const appIconName = (icon: AppIcon): string => {
  const { name } = APP_ICONS.find((one) => one.icon === icon) ?? { name: "Ferrune" }
  return icon === "Default" ? name : `Ferrune ${name}`
}

/**
 * Only the default icon has a second picture: `Default` in `Dark` loads `Default-Dark.webp`, while
 * the others load the same file in both schemes. The alt text is empty because the name stands
 * beside the picture.
 */
const pictureOf = (icon: AppIcon, appearance: Scheme) => (
  <img src={`./app-icons/${icon === "Default" && appearance === "Dark" ? "Default-Dark" : icon}.webp`} alt="" />
)

/** The icon that the application has in the Dock. */
export const AppIcons = ({ shown: { appIcon, appearance }, send }: SectionProps) => {
  const choose = (icon: AppIcon) => send({ _tag: "ClickedAppIcon", icon })
  return (
    <SettingsGroup title="App icon">
      <div class="chosen-icon">
        {pictureOf(appIcon, appearance)}
        <div>
          {appIconName(appIcon)}
          <small>Shown in the Dock and app switcher.</small>
        </div>
        <Button disabled={appIcon === "Default"} onClick={() => choose("Default")}>
          Use default
        </Button>
      </div>
      <div class="app-icons" role="radiogroup" aria-label="App icon">
        {APP_ICONS.map(({ icon, name }) => (
          <RadioOption
            key={icon}
            label={name}
            values={icons}
            value={icon}
            selected={appIcon}
            message={(value) => value}
            send={choose}
          >
            {pictureOf(icon, appearance)}
            {glyphIcon("check")}
            {name}
          </RadioOption>
        ))}
      </div>
    </SettingsGroup>
  )
}
