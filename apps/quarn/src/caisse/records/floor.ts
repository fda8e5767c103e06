/** The dining room, measured in units of its own. */

export interface FloorTable {
  readonly id: string
  readonly label: string
  /**
   * Optional, so a table may belong to no section.
   */
  readonly sectionId?: string
  readonly seats: number
  readonly shape?: "round" | "square" | "rect"
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

/**
 * Objects have no id, unlike tables, so no other record can refer to one by key.
 */
export interface FloorObject {
  readonly type: "wall" | "door" | "window" | "bar" | "plant" | "label"
  readonly label?: string
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

export interface Floor {
  /**
   * Width and height may both be missing, so drawing the room needs a size to fall back on.
   */
  readonly width?: number
  readonly height?: number
  readonly tables?: ReadonlyArray<FloorTable>
  readonly sections?: ReadonlyArray<{ readonly id: string; readonly name: string }>
  readonly objects?: ReadonlyArray<FloorObject>
}
