import { AddOns } from "./addons/add-ons.ts"
import { registerAddOnModules } from "./addons/own-add-ons.ts"
import { listenForActions } from "./dispatcher.ts"
import type { TillElement, TillEnvironment } from "./environment.ts"
import { listenForPresses } from "./input/presses.ts"
import { listenForInput } from "./input/typing.ts"
import { type Confirm, makeTill, type TillParts } from "./make-till.ts"
import { html } from "./markup/html.ts"
import { INPUTS, MODULES, VERBS } from "./modules.ts"
import { publicInterface } from "./public-interface.ts"
import type { BootRecord } from "./records/boot.ts"
import { settingsOf } from "./settings.ts"
import { openFirstScreen } from "./start/first-screen.ts"
import { startTimers } from "./start/timers.ts"

type Register = (api: object) => unknown

/** Add-ons hand in a function that gets `qevPos`: those before the start wait in a list, later ones are called at once. */
const drainAddOns = ({ window }: TillEnvironment, api: object): void => {
  const call = (register: unknown): void => {
    if (typeof register !== "function") return
    try {
      ;(register as Register)(api)
    } catch {
      // A broken add-on must not keep the till from starting.
    }
  }
  const waiting = Array.isArray(window.qevPosExt) ? window.qevPosExt : []
  window.qevPosExt = {
    push: (register: unknown) => {
      call(register)
      return 0
    },
  }
  waiting.forEach(call)
}

const readBoot = ({ document }: TillEnvironment, addOns: AddOns): BootRecord => {
  let record: unknown
  try {
    record = JSON.parse(document.getElementById("pos-boot")?.textContent ?? "")
  } catch {
    // What can't be read has no establishment, which the till then says.
  }
  return addOns.chain("boot", typeof record === "object" && record !== null ? record : {})
}

const askForEstablishment = (root: TillElement): void => {
  root.className = "pos"
  root.innerHTML = html`
    <div class="pos-missing" role="alert">
      <h1>Aucun établissement</h1>
      <p>Votre compte n'a pas encore d'établissement configuré. Créez-en un dans les réglages.</p>
      <a class="button primary" href="/app/pos/setup">Configurer un établissement</a>
    </div>
  `.text
}

const startTill = (parts: TillParts, api: object): void => {
  const { root } = parts
  const { till, drawing } = makeTill(parts)
  // The page of a document in memory hears the user itself.
  if (root.ownerDocument !== undefined) listenForPresses(root as unknown as Element)
  listenForActions(till, root, VERBS)
  listenForInput(till, root, INPUTS, drawing)
  Object.assign(api, publicInterface(till), ...MODULES.map((module) => module.api?.(till)))
  for (const { start } of MODULES) start?.(till)
  openFirstScreen(till)
  startTimers(till)
}

const startCore = (environment: TillEnvironment, confirm: Confirm): void => {
  const { document, window } = environment
  const addOns = new AddOns()
  const api: Record<string, unknown> = {
    ext: { register: (name: unknown, hooks: unknown) => addOns.register(name, hooks), names: () => addOns.names() },
  }
  window.qevPos = api
  drainAddOns(environment, api)
  const boot = readBoot(environment, addOns)
  const root = document.getElementById("pos-root")
  if (root === null) return
  if (boot.noShop === true || !boot.establishment) askForEstablishment(root)
  else {
    const settings = settingsOf(boot, boot.establishment, environment)
    startTill({ environment, root, settings, addOns, confirm }, api)
  }
}

/** Starts the till in a page. Without `confirm`, whatever would need the user's consent isn't done. */
export const TillRuntime = (environment: TillEnvironment, confirm: Confirm = () => false): void => {
  registerAddOnModules(environment)
  const ready = environment.window.CaisseOffline?.ready
  const start = () => startCore(environment, confirm)
  if (typeof ready?.then === "function") ready.then(start, start)
  else start()
}
