/** Properties of an element that moves on its own when the list is rearranged. */
export const transitionName = (name: string, named: boolean) => (named ? { "data-moves-as": name } : {})
