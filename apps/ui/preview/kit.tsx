/*
 * Draws pieces of the interface kit on one page and ties them to a small model, so that they can
 * be tried by hand. Controls in the view send a partial model, `update` lays it over the current
 * one, and the view is drawn again from the result. The theme takes the same path, from a
 * subscription to the browser states. At the end the module adds its own style rules and mounts
 * the component.
 */
import {
  Button,
  Dialog,
  faviconIcon,
  glyphIcon,
  IconButton,
  markIcon,
  profileGlyph,
  SegmentedChoice,
  Slider,
  Switch,
  shortcutKeyCaps,
  sparkBurst,
  TextField,
} from "@ferrune/interface/kit"
import { component, type Next } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import type { ThemeMode } from "@ferrune/protocol"
import { Fragment, render } from "preact"
import { browserStates } from "../src/bridge/index.ts"
import { states } from "./states.ts"

/**
 * `saved` counts presses of both Cancel and Save, and `asking` decides whether the dialog is
 * there. `level` is a fraction that the slider's text turns into a percentage: 0.4 reads "40 %".
 */
type Model = {
  readonly theme: ReturnType<typeof currentTheme>
  readonly on: boolean
  readonly mode: ThemeMode
  readonly text: string
  readonly level: number
  readonly saved: number
  readonly asking: boolean
}

/**
 * The message is itself a patch of the model, so a control names just the fields it sets and the
 * others keep their values.
 */
const update = (model: Model, message: Partial<Model>): Next<Model, Partial<Model>> => [{ ...model, ...message }]

/** Every piece of the kit on one sheet, each of them working. */
const Kit = component<{}, Model, Partial<Model>>({
  name: "Kit",
  // `currentTheme(null)` gives the sheet something to draw with before the subscription has
  // delivered a state.
  init: () => [{ theme: currentTheme(null), on: true, mode: "Auto", text: "", level: 0.4, saved: 0, asking: false }],
  update,
  // Only the theme is taken from a browser state; what the controls have set survives each new
  // one.
  subscriptions: () => [browserStates((state) => ({ theme: currentTheme(state) }))],
  // The camera button has `saved` as its key, so each press of Cancel or Save makes Preact build
  // it anew and the spark burst starts over. With a fixed key the old element would be kept. At 0
  // there is no burst.
  view: ({ theme, on, mode, text, level, saved, asking }, send) => (
    <main class="theme kit-sheet" style={themeVariables(theme.backdrop)}>
      <p>
        {markIcon()} <Button onClick={() => send({ saved: saved + 1 })}>Cancel</Button>
        <Button primary onClick={() => send({ saved: saved + 1 })}>
          Save {saved}
        </Button>
        <Button onClick={() => send({ asking: true })}>Ask…</Button>
        <Button disabled>Not now</Button>
        <IconButton icon="reload" label="Reload" />
        <IconButton icon="close" label="Close" small />
        <IconButton key={saved} icon="camera" label="Capture">
          {saved > 0 ? sparkBurst() : null}
        </IconButton>
      </p>
      <p>
        <Switch label="Memory saver" on={on} change={() => send({ on: !on })} />
        <SegmentedChoice
          label="Appearance"
          options={[
            { value: "Light", label: "Light", glyph: "sun" },
            { value: "Auto", label: "Auto", glyph: "auto" },
            { value: "Dark", label: "Dark", glyph: "moon" },
          ]}
          current={mode}
          message={(next: ThemeMode) => ({ mode: next })}
          send={send}
        />
        <Slider
          label="Grain"
          value={level}
          text={`${Math.round(level * 100)} %`}
          moved={(next) => send({ level: next })}
        />
      </p>
      <p>
        <TextField label="Name" value={text} placeholder="Name" typed={(value) => send({ text: value })} />
        {shortcutKeyCaps("⇧⌘K", false)} {shortcutKeyCaps("⇧⌘K", true)}
        {states.day?.profiles.map((profile) => (
          <Fragment key={profile.id}>{profileGlyph(profile)}</Fragment>
        ))}
      </p>
      <ul>
        {states.day?.tabs.slice(-4).map((tab) => (
          <li key={tab.id} class="row ink">
            {faviconIcon(tab)}
            <span class="label">{tab.title}</span>
            {glyphIcon("pin")}
          </li>
        ))}
      </ul>
      {asking ? (
        <Dialog label="Forget this?" leaving={false} class="prompt">
          <p>Forget this?</p>
          <div class="answers">
            <Button onClick={() => send({ asking: false })}>Keep</Button>
            <Button primary onClick={() => send({ asking: false })}>
              Forget
            </Button>
          </div>
        </Dialog>
      ) : null}
    </main>
  ),
})

const style = document.createElement("style")
style.textContent = `
  .kit-sheet { height: 100%; padding: 32px; background: var(--sheet) }
  .kit-sheet > p { display: flex; gap: 16px; align-items: center; margin-bottom: 24px }
  .kit-sheet > ul { width: 260px }
  .kit-sheet > .prompt { right: 32px; top: 120px; width: 320px }
`
document.head.append(style)
const root = document.getElementById("app")
// On a page without the `app` element nothing is drawn, and no error is thrown.
if (root !== null) render(<Kit />, root)
