/** Marks the id of a tab that is dragged, in the sidebar or from there onto the pages. */
export const TAB_DRAG_TYPE = "application/x-vesk-tab"
