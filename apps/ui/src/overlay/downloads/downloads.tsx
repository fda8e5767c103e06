/*
 * Joins the downloads card, its update and its opening condition into one layer. The view puts an
 * area for everything outside, a copy of the bucket and the card side by side. Their pointer
 * events become "EnteredCard" and "LeftCard", so bucket and card count as one place to hover.
 */
import { defineLayer } from "../layer/index.ts"
import { Card, type Props, peekCardHeight } from "./card.tsx"
import type { DownloadsMessage, Own } from "./message.ts"
import { openedDownloads, update } from "./update.ts"

/** The sidebar's own bucket lies under this document, so a copy takes the pointer in its place. */
const bucket = ({ shown, send }: Props) => {
  const anchor = openedDownloads(shown)?.anchor ?? null
  if (anchor === null) return null
  const { x, y, width, height } = anchor
  return (
    <button
      type="button"
      class="bucket-copy"
      style={{ left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` }}
      aria-label="Downloads"
      title="Downloads"
      onPointerEnter={() => send({ _tag: "EnteredCard" })}
      onPointerLeave={() => send({ _tag: "LeftCard" })}
      onClick={() => send({ _tag: "ClickedBucket" })}
    />
  )
}

export const Downloads = defineLayer<Own, DownloadsMessage>({
  name: "Downloads",
  // The value is the same for the small and the expanded card, so going from one to the other
  // doesn't change it.
  shows: (state) => openedDownloads(state) && "downloads",
  exitMillis: 160,
  backdrop: false,
  initial: { hovered: true },
  update,
  style: (shown) => ({
    "--sidebar-width": `${shown.sidebarWidth}px`,
    "--peek-height": `${peekCardHeight(shown)}px`,
  }),
  // Coming onto the outside area counts as leaving, in addition to the leave events of bucket and
  // card.
  view: (props) => (
    <>
      <div
        class="outside"
        onPointerDown={() => props.send({ _tag: "PressedOutside" })}
        onPointerEnter={() => props.send({ _tag: "LeftCard" })}
      />
      {bucket(props)}
      <Card {...props} expanded={openedDownloads(props.shown)?.expanded === true} />
    </>
  ),
})
