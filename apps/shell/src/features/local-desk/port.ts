/** Whether a local server of a user can have the port. */
export const validPort = (port: string): boolean =>
  /^\d{4,5}$/.test(port) && Number(port) >= 1024 && Number(port) <= 65_535
