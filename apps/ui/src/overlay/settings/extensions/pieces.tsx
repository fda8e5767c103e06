/*
 * Holds the props and small elements that the extension pages share. Removal takes two clicks: the
 * first sends a key that the page state stores, and the element whose key matches then offers
 * Remove and Keep.
 */
import { Button, firstCharacter, IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import type { ExtensionPages, ExtensionsMessage } from "./message.ts"

export type PageProps = {
  readonly pages: ExtensionPages
  readonly shown: BrowserState
  readonly send: Send<ExtensionsMessage>
}

/**
 * The name is trimmed so that a leading space does not leave the tile blank. It is hidden from
 * screen readers, as it only repeats a letter of the name.
 */
export const LetterTile = ({ name, tint }: { readonly name: string; readonly tint: string }) => (
  <span class={`tile tile-${tint}`} aria-hidden="true">
    {firstCharacter(name.trim()).toUpperCase()}
  </span>
)

type RemovalProps = Pick<PageProps, "pages" | "send"> & {
  readonly name: string
  readonly kind: "extension" | "mod"
  /** By which it is known while it waits for the second click. */
  readonly of: string
  /**
   * Sent on the second click only; the first sends just the key.
   */
  readonly removed: ExtensionsMessage
}

/** Asks in place whether something is to go. */
export const Removal = ({ pages, name, kind, of, removed, send }: RemovalProps) =>
  pages.removing === of ? (
    <>
      <Button class="danger" onClick={() => send(removed)}>
        Remove
      </Button>
      <Button class="quiet" onClick={() => send({ _tag: "ClickedKeep" })}>
        Keep
      </Button>
    </>
  ) : (
    <IconButton
      icon="close"
      label={`Remove ${name}`}
      title={kind === "mod" ? "Remove mod" : `Remove ${name}`}
      onClick={() => send({ _tag: "ClickedRemove", key: of })}
    />
  )
