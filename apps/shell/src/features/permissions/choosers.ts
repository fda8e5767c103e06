/*
 * Puts the choice of devices, screens and windows, and the consent to pair, before the user in
 * dialogs over the window. The choosers pass on what `desktop.choose` yields, while pairing is
 * boiled down to a boolean.
 */
import type { DeviceRequest, DisplayRequest } from "@ferrune/engine"
import { Effect } from "effect"
import type { Around } from "./permissions.ts"

/**
 * Both the default button and the test of the answer use this index, so it has to match the place
 * of "Pair" in `buttons`.
 */
const PAIR = 0

const titleOf = ({ kind, asker }: DeviceRequest): string => {
  switch (kind) {
    case "Bluetooth":
      return `${asker} wants to pair with a Bluetooth device`
    case "Hid":
      return `${asker} wants to connect to a device`
    case "Usb":
      return `${asker} wants to connect to a USB device`
    case "Serial":
      return `${asker} wants to connect to a serial port`
    case "Passkey":
      return `Sign in to ${asker} with a passkey`
  }
}

/** What a page may use only once the user has picked it. */
export const makeChoosers = ({ desktop, window }: Around) => ({
  chooseDevice: (request: DeviceRequest) =>
    desktop.choose(window.host, [{ title: titleOf(request), choices: request.devices }]),

  // Screens are listed even if there are none; the window list is left out when empty.
  chooseDisplay: ({ screens, windows }: DisplayRequest) =>
    desktop.choose(window.host, [
      { title: "Share Your Screen", choices: screens },
      ...(windows.length > 0 ? [{ title: "Share a Window", choices: windows }] : []),
    ]),

  confirmPairing: (pin?: string) =>
    desktop
      .ask(window.host, {
        kind: "Question",
        message: "Pair with this Bluetooth device?",
        detail: pin === undefined ? "" : `Check that it shows the PIN ${pin}.`,
        buttons: ["Pair", "Cancel"],
        defaultButton: PAIR,
        cancelButton: 1,
      })
      .pipe(Effect.map((button) => button === PAIR)),
})
