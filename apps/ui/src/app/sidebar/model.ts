export type SidebarModel = {
  /** The sidebar's width when its edge was pressed; null unless it is held. */
  readonly resizeFrom: number | null
  readonly hoveringBucket: boolean
}

export const sidebar: SidebarModel = { resizeFrom: null, hoveringBucket: false }
