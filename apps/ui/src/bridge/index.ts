export {
  sendAction,
  sendCloseOverlay,
  sendCommand,
  sendFinishedOverlayExit,
  sendShellNow,
  wait,
  waitForExitThen,
} from "./commands.ts"
export { ShellBridge } from "./shell-bridge.ts"
export { browserStates, histories, pilotNotices } from "./subscriptions.ts"
