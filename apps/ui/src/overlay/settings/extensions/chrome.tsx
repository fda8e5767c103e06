/*
 * Draws the Chrome extensions page: where additions go, a field for a pasted link, the shortcut
 * mod, the installed list and a popular list. It holds no state of its own; each part reads the
 * browser state and the page state and answers clicks by sending messages. One running install,
 * kept in the browser state, holds back the install buttons of both the link field and the popular
 * list. When the engine has no extension support, a single sentence replaces everything.
 */
import { Button, glyphIcon, Switch, TextField } from "@ferrune/interface/kit"
import { type BrowserState, extensionIdOf, ONE_PASSWORD_MOD, privateOnScreen } from "@ferrune/protocol"
import { extensionInstallNote, hasExtension } from "./install-note.ts"
import { textOf } from "./manifest-text.ts"
import { LetterTile, type PageProps, Removal } from "./pieces.tsx"
import { popularExtensions, tileTint } from "./popular.ts"

/**
 * The private case comes first because there the sentence has to say that additions do not last.
 * Otherwise the active profile is looked up by id, and "this profile" stands in when none matches.
 */
const destination = (shown: BrowserState): string => {
  if (privateOnScreen(shown)) return "Extensions added here are removed when you close the Private profile."
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)
  return `Chrome extensions will be added to ${profile?.name ?? "this profile"}.`
}

const Head = ({ shown, send }: PageProps) => (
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

/**
 * The id, the button state and the note are worked out again from the typed text on each render,
 * so they follow the text without being stored. The note is null for an empty field with no
 * running or failed install, and then no output element is drawn.
 */
const LinkField = ({ pages: { input }, shown, send }: PageProps) => {
  // Null when the text holds no usable id, which alone is enough to disable the button.
  const id = extensionIdOf(input)
  // True for an install of whichever extension, including one started from the popular list, so a
  // second cannot be started with this button meanwhile.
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
              // False leaves other keys to the text field; true reports Enter as handled. Enter
              // sends the same message as the button but does not pass through its disabled check,
              // so a handler cannot take a valid, new id for granted.
              if (key !== "Enter") return false
              send({ _tag: "ClickedInstallTyped" })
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

/** The mod that stands for the password manager, where none does so yet. A private profile has no mods. */
const ProviderMod = ({ shown, send }: PageProps) =>
  privateOnScreen(shown) || shown.mods.some(({ manifest }) => manifest.provider !== undefined) ? null : (
    <div class="extension-shortcut">
      {glyphIcon("key")}
      <span class="mod-text">
        1Password shortcut
        <small>Requires the Chrome extension.</small>
      </span>
      <Button onClick={() => send({ _tag: "EditedManifest", value: textOf(ONE_PASSWORD_MOD) })}>Add shortcut…</Button>
    </div>
  )

/**
 * The count joins the heading only when there is something to count. The switch shows the pinned
 * flag from the browser state and sends just the id, so it moves when a new state arrives, not on
 * the click itself. Removal is keyed by the bare extension id, which is what the page state
 * compares to decide which row asks for a second click.
 */
const Installed = ({ pages, shown, send }: PageProps) => (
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
              <Removal
                pages={pages}
                name={name}
                kind="extension"
                of={id}
                removed={{ _tag: "RemovedExtension", id }}
                send={send}
              />
            </div>
          </div>
        ))}
      </div>
    )}
  </>
)

/**
 * An extension that is present shows "Added" in place of its button, whether it was installed from
 * here or from a link, because the check is by id.
 */
const Popular = ({ shown, send }: PageProps) => {
  // Kept only while an install is running. A failed one counts as null, so the buttons work again.
  // While one runs they are all disabled, but only the row whose id equals the install's id reads
  // "Adding…"; the rest still read "Get".
  const install = shown.extensionInstall?._tag === "Installing" ? shown.extensionInstall : null
  return (
    <>
      <h3>Popular</h3>
      <ul class="popular-extensions" aria-label="Popular extensions">
        {popularExtensions.map(({ id, name, blurb, tint }) => (
          <li key={id} class="settings-card">
            <div class="setting">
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
            </div>
          </li>
        ))}
      </ul>
    </>
  )
}

/** The extensions of the shown profile, and where more of them come from. */
export const ChromeExtensions = (props: PageProps) =>
  props.shown.supportsExtensions ? (
    <>
      <Head {...props} />
      <LinkField {...props} />
      <ProviderMod {...props} />
      <Installed {...props} />
      <Popular {...props} />
    </>
  ) : (
    <p class="soft">This engine does not support Chrome extensions.</p>
  )
