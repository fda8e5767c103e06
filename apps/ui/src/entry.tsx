/*
 * Starts an interface document: picks a root by the view parameter in the address, loads that
 * root's bundle and renders it into the app element. Without that element nothing is loaded or
 * drawn.
 */
import { passPresses, restForMenus } from "@ferrune/interface/runtime"
import { RazaziVavId } from "@ferrune/protocol"
import { render, type VNode } from "preact"
import { ShellBridge } from "./bridge/shell-bridge.ts"

type Root = (parameters: URLSearchParams) => Promise<VNode>

// Each root is a bundle of its own; a document loads the one that it shows.
const main: Root = async () => {
  // The bundle and the first state are awaited side by side, so the first drawing already has a
  // state if there will be one.
  const [{ App }] = await Promise.all([import("./app/index.ts"), ShellBridge.firstState()])
  return <App />
}

const roots: Readonly<Partial<Record<string, Root>>> = {
  overlay: async () => {
    const { Overlay } = await import("./overlay/index.ts")
    return <Overlay />
  },
  mod: async (parameters) => {
    const { ModWindow } = await import("./mod-window/index.ts")
    return <ModWindow id={parameters.get("id") ?? ""} command={parameters.get("command") ?? ""} />
  },
  titled: async (parameters) => {
    const { TitledWindow } = await import("./titled-window/index.ts")
    return <TitledWindow title={parameters.get("title") ?? ""} />
  },
  little: async (parameters) => {
    const { LittleWindow } = await import("./little-window/index.ts")
    return <LittleWindow id={RazaziVavId.make(parameters.get("id") ?? "")} />
  },
}

const parameters = new URLSearchParams(location.search)
const asked = parameters.get("view") ?? ""
/**
 * An own-property check keeps inherited names such as "toString" from passing as views. Unknown
 * views become "main", which isn't in the table and is reached by the fallback below.
 */
const view = Object.hasOwn(roots, asked) ? asked : "main"
const element = document.getElementById("app")
if (element !== null) {
  document.documentElement.dataset.view = view
  passPresses()
  restForMenus()
  render(await (roots[view] ?? main)(parameters), element)
}
