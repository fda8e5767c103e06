export {
  act,
  order,
  sendAction,
  sendCloseOverlay,
  sendCommand,
  sendFinishedOverlayExit,
  wait,
  waitForExitThen,
} from "./commands.ts"
export { ShellBridge } from "./shell-bridge.ts"
export { browserStates, histories, pilotNotices } from "./subscriptions.ts"
