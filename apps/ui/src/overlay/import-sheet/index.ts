export { CardContents, type Colours, ImportCard, initialOf, type Picked, tileStrip } from "./card.tsx"
export { ImportProgress, placeholderBars, problemList } from "./progress.tsx"
export { entersSheet, ImportSheet, SheetFooter, SheetHeader } from "./sheet.tsx"
