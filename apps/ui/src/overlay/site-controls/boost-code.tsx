/*
 * Draws the editor for a boost's CSS and JavaScript. It holds no text itself: both fields show
 * what the edit says, each change goes out as a message, and the new text appears once the caller
 * passes a changed edit back in. Going back, saving and deleting are messages too.
 */
import { Button, IconButton, TextArea } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { BoostCodeEdit, BoostMessage } from "./message.ts"

type BoostCodeProps = {
  /**
   * Holds the text as typed and the text it began from. Save is enabled while either pair differs,
   * compared exactly: one added space enables it, and removing that space disables it again.
   */
  readonly edit: BoostCodeEdit
  readonly host: string
  readonly send: Send<BoostMessage>
}

/** The user's own CSS and script for the site. */
export const BoostCode = ({ edit, host, send }: BoostCodeProps) => (
  <div class="boost-code">
    <header>
      <IconButton icon="chevron-left" label="Back" onClick={() => send({ _tag: "ClickedCloseCode" })} />
      <h3>{host}</h3>
    </header>
    <span class="soft">CSS</span>
    <TextArea
      label="CSS"
      rows={7}
      placeholder="body { … }"
      value={edit.css}
      typed={(value) => send({ _tag: "UpdatedBoostCss", value })}
    />
    <span class="soft">JavaScript</span>
    <TextArea
      label="JavaScript"
      rows={7}
      placeholder="document.title = …"
      value={edit.js}
      typed={(value) => send({ _tag: "UpdatedBoostJs", value })}
    />
    <p class="soft">
      The JavaScript runs in the site's own pages as they load, in every frame of the site. Saving a change to it
      reloads the page.
    </p>
    <div class="ends">
      <Button class="danger" onClick={() => send({ _tag: "ClickedDeleteBoost" })}>
        Delete Boost
      </Button>
      <Button
        primary
        disabled={edit.css === edit.fromCss && edit.js === edit.fromJs}
        onClick={() => send({ _tag: "ClickedSaveCode" })}
      >
        Save
      </Button>
    </div>
  </div>
)
