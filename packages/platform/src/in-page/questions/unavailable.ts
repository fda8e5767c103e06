/** Chromium offers these to controlled frames and refuses every call. Pages that don't find them take another way. */
export const hideUnavailable = (): void => {
  for (const name of ["showOpenFilePicker", "showSaveFilePicker", "showDirectoryPicker", "documentPictureInPicture"])
    Reflect.deleteProperty(globalThis, name)
  // The switch that gives our own windows these shows them to every page, as no other browser does.
  for (const name of ["maximize", "minimize", "restore", "setResizable"]) Reflect.deleteProperty(globalThis, name)
  for (const name of ["usb", "serial", "bluetooth"]) Reflect.deleteProperty(Navigator.prototype, name)
}
