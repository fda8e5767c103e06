/**
 * The size with which openNativeWindow creates the main window.
 */
export const MAIN_WINDOW_SIZE = { width: 1440, height: 900 }
