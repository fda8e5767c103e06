/** The end of the hosts under which web pages find the files of extensions. No network knows them. */
export const EXTENSION_FILES = "ext.invalid"
