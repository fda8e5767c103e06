const OWN_MACHINE = /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1\])$/

/** Chromium takes what comes from there for as safe as what is encrypted. */
export const isOwnMachine = (hostname: string): boolean => OWN_MACHINE.test(hostname)
