export { Button, IconButton, Switch, sheetCloseButton, sparkBurst } from "./buttons.tsx"
export { CaptionButtons } from "./caption-buttons.tsx"
export { Dialog, HoldFocus } from "./dialog.tsx"
export { Favicon } from "./favicon.tsx"
export { COPY_FEEDBACK_MILLIS } from "./feedback.ts"
export { Slider, TextArea, TextField } from "./fields.tsx"
export type { Glyph } from "./glyphs.ts"
export { hapticStep } from "./haptic-step.ts"
export { faviconIcon, glyphIcon, markIcon, privateIcon, profileGlyph, profileIcon } from "./icons.tsx"
export { type KitStyle, kitStyle } from "./kit-style.ts"
export {
  activeTab,
  type Entry,
  firstCharacter,
  hostLabel,
  ownerDirection,
  promptHost,
  systemWindowButtons,
  tabLabel,
} from "./labels.ts"
export { ownAddress } from "./own-address.ts"
export { type Choice, FollowSelection, RadioOption, radioStep, SegmentedChoice } from "./radio.tsx"
export { keyCaps, shortcutCaps, shortcutKeyCaps, shortcutKeys, shortcutText } from "./shortcuts.tsx"
export { SiteName } from "./site-name.tsx"
export { TAB_DRAG_TYPE } from "./tab-drag-type.ts"
