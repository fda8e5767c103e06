/** The user has just clicked or pressed a key in this document. */
export const isActive = (): boolean => navigator.userActivation?.isActive === true
