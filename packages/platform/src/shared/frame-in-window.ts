/** The frame in our window that holds this one. What is gone already is held by none. */
export const frameInWindow = (inner: Window | null): Window | null =>
  inner === null || inner.parent === top ? inner : frameInWindow(inner.parent)
