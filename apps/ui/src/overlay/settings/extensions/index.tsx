import { Button, firstCharacter, glyphIcon, IconButton, Switch, TextField } from "@ferrune/interface/kit"
import { component, type Send } from "@ferrune/interface/runtime"
import { type BrowserState, type Extension, extensionIdOf, privateOnScreen } from "@ferrune/protocol"
import { browserStates } from "../../../bridge/index.ts"
import { popularExtensions, tileTint } from "./popular.ts"
import { type Args, extensionInstallNote, hasExtension, initial, type Message, type Model, update } from "./update.ts"

type Props = { readonly model: Model; readonly shown: BrowserState; readonly send: Send<Message> }

const LetterTile = ({ name, tint }: { readonly name: string; readonly tint: string }) => (
  <span class={`tile tile-${tint}`} aria-hidden="true">
    {firstCharacter(name.trim()).toUpperCase()}
  </span>
)

const destination = (shown: BrowserState): string => {
  if (privateOnScreen(shown)) return "Extensions added here are removed when you close the Private profile."
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)
  return `Chrome extensions will be added to ${profile?.name ?? "this profile"}.`
}

const Head = ({ shown, send }: Omit<Props, "model">) => (
  <div class="extension-head">
    <span class="tile tile-green large">{glyphIcon("puzzle")}</span>
    <div>
      Add extensions
      <small>{destination(shown)}</small>
    </div>
    <Button primary onClick={() => send({ _tag: "ClickedWebStore" })}>
      Open Chrome Web Store
    </Button>
  </div>
)

const LinkField = ({ model: { input }, shown, send }: Props) => {
  const id = extensionIdOf(input)
  const isInstalling = shown.extensionInstall?._tag === "Installing"
  const note = extensionInstallNote(input, shown)
  return (
    <>
      <div class="extension-link">
        <div class="input cut mod-search">
          {glyphIcon("link")}
          <TextField
            class="typed"
            label="Chrome Web Store link or id"
            placeholder="Paste a Chrome Web Store link or extension ID"
            value={input}
            typed={(value) => send({ _tag: "UpdatedExtensionInput", value })}
            pressed={(key) => {
              if (key !== "Enter") return false
              send({ _tag: "PressedExtensionInputEnter" })
              return true
            }}
          />
        </div>
        <Button
          primary
          disabled={id === null || isInstalling || hasExtension(shown, id)}
          onClick={() => send({ _tag: "ClickedInstallTyped" })}
        >
          {isInstalling ? "Installing…" : "Install"}
        </Button>
      </div>
      {note === null ? null : <output class={`soft extension-note-${note.tone}`}>{note.text}</output>}
    </>
  )
}

const Removal = ({ id, name, model, send }: Omit<Props, "shown"> & Pick<Extension, "id" | "name">) =>
  model.removing === id ? (
    <>
      <Button class="danger" onClick={() => send({ _tag: "ClickedConfirmRemove", id })}>
        Remove
      </Button>
      <Button class="quiet" onClick={() => send({ _tag: "ClickedCancelRemove" })}>
        Keep
      </Button>
    </>
  ) : (
    <IconButton
      icon="close"
      label={`Remove ${name}`}
      title={`Remove ${name}`}
      onClick={() => send({ _tag: "ClickedRemoveExtension", id })}
    />
  )

const Installed = ({ model, shown, send }: Props) => (
  <>
    <h3>{shown.extensions.length === 0 ? "Installed" : `Installed · ${shown.extensions.length}`}</h3>
    {shown.extensions.length === 0 ? (
      <p class="soft">Extensions you install will appear here.</p>
    ) : (
      <div class="settings-card">
        {shown.extensions.map(({ id, name, version, pinned }) => (
          <div key={id} class="setting">
            <LetterTile name={name} tint={tileTint(id)} />
            <span class="mod-text">
              {name}
              <small>Version {version}</small>
            </span>
            <div class="control">
              <small class="soft">In address bar</small>
              <Switch
                label={`Show ${name} in the address bar`}
                on={pinned}
                change={() => send({ _tag: "ClickedExtensionPin", id })}
              />
              <Removal id={id} name={name} model={model} send={send} />
            </div>
          </div>
        ))}
      </div>
    )}
  </>
)

const Popular = ({ shown, send }: Omit<Props, "model">) => {
  const install = shown.extensionInstall?._tag === "Installing" ? shown.extensionInstall : null
  return (
    <>
      <h3>Popular</h3>
      <ul class="settings-card" aria-label="Popular extensions">
        {popularExtensions.map(({ id, name, blurb, tint }) => (
          <li key={id} class="setting">
            <LetterTile name={name} tint={tint} />
            <span class="mod-text">
              {name}
              <small>{blurb}</small>
            </span>
            {hasExtension(shown, id) ? (
              <output class="control soft">
                {glyphIcon("check")}
                Added
              </output>
            ) : (
              <Button
                aria-label={`Install ${name}`}
                disabled={install !== null}
                onClick={() => send({ _tag: "ClickedInstallPopular", id })}
              >
                {install?.id === id ? "Adding…" : "Get"}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </>
  )
}

/** The shown profile's extensions. Give it the profile as its key. */
export const ExtensionSettings = component<Args, Model, Message>({
  name: "ExtensionSettings",
  init: () => [initial],
  update,
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view: (model, send, { shown }) => {
    if (!shown.supportsExtensions) return <p class="soft">This engine does not support Chrome extensions.</p>
    const props = { model, shown, send }
    return (
      <>
        <Head shown={shown} send={send} />
        <LinkField {...props} />
        <Installed {...props} />
        <Popular shown={shown} send={send} />
      </>
    )
  },
})
