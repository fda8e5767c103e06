export { Command, type CommandDefinition, type CommandMode, command } from "./command.ts"
export { type ComponentDefinition, component, type Reporting, type Send } from "./component.ts"
export { drawn } from "./drawing.ts"
export {
  drawInTransition,
  focusElement,
  measureElement,
  named,
  rectOf,
  revealElement,
  selectElementText,
} from "./elements.ts"
export { type EventOptions, onDocument, onWindow } from "./events.ts"
export { memo } from "./memo.ts"
export { type Mount, type Mounted, mount, WithMounts } from "./mount.ts"
export type { Next } from "./program.ts"
export { type Emit, Subscription, subscription } from "./subscription.ts"
