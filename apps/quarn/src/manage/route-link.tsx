/*
 * Draws a link within the page as a button: a press hands the route to `go`, and the browser loads
 * nothing.
 */
import type { ComponentChildren } from "preact"

export type Go = (route: string) => void

type Props = {
  readonly go: Go
  readonly route: string
  readonly class: string
  readonly label?: string
  readonly children: ComponentChildren
}

export const RouteLink = ({ go, route, class: own, label, children }: Props) => (
  <button type="button" class={own} data-route={route} aria-label={label} onClick={() => go(route)}>
    {children}
  </button>
)
