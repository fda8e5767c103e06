/** False when the process is gone or out of reach. */
export const signalProcess = (processId: number, signal: NodeJS.Signals | 0): boolean => {
  try {
    return process.kill(processId, signal)
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "ESRCH") console.error(`A process took no ${signal}`, cause)
    return false
  }
}
