/** Properties of an element that moves on its own when the list is rearranged. */
export const transitionName = (name: string, named: boolean) => (named ? { "data-moves-as": name } : {})

/** The element that all of them lie in. */
export const MOVING_ROWS = "App.movingRows"
