const REGISTERED_NAME = "Ferrune Browser"
const LINK_PROG_ID = "FerruneBrowserURL"
const CLIENT_KEY = `Software\\Clients\\StartMenuInternet\\${REGISTERED_NAME}`

/** The system's own page, where the user has the last word. */
export const DEFAULT_APPS_URI = `ms-settings:defaultapps?registeredAppUser=${encodeURIComponent(REGISTERED_NAME)}`

export const USER_CHOICE_QUERY = [
  "query",
  "HKCU\\Software\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations\\https\\UserChoice",
  "/v",
  "ProgId",
]

/** The default value of a key has no name. */
type Values = ReadonlyArray<readonly [name: string | null, value: string]>

const quoted = (value: string): string => `"${value.replace(/[\\"]/g, "\\$&")}"`

const commandLine = (parts: ReadonlyArray<string>): string => parts.map((part) => `"${part}"`).join(" ")

const sectionsOf = (exe: string, args: ReadonlyArray<string>): ReadonlyArray<readonly [key: string, Values]> => {
  const open = commandLine([exe, ...args])
  const icon = `${exe},0`
  const links = `Software\\Classes\\${LINK_PROG_ID}`
  return [
    [CLIENT_KEY, [[null, REGISTERED_NAME]]],
    [
      `${CLIENT_KEY}\\Capabilities`,
      [
        ["ApplicationName", REGISTERED_NAME],
        ["ApplicationDescription", "Ferrune Browser for Windows"],
        ["ApplicationIcon", icon],
      ],
    ],
    [`${CLIENT_KEY}\\Capabilities\\StartMenu`, [["StartMenuInternet", REGISTERED_NAME]]],
    [
      `${CLIENT_KEY}\\Capabilities\\URLAssociations`,
      [
        ["http", LINK_PROG_ID],
        ["https", LINK_PROG_ID],
      ],
    ],
    [`${CLIENT_KEY}\\DefaultIcon`, [[null, icon]]],
    [`${CLIENT_KEY}\\shell\\open\\command`, [[null, open]]],
    [
      links,
      [
        [null, `${REGISTERED_NAME} URL`],
        ["URL Protocol", ""],
      ],
    ],
    [`${links}\\DefaultIcon`, [[null, icon]]],
    [`${links}\\shell\\open\\command`, [[null, `${open} -- "%1"`]]],
    ["Software\\RegisteredApplications", [[REGISTERED_NAME, `${CLIENT_KEY}\\Capabilities`]]],
  ]
}

/** What makes the program a browser in the eyes of Windows, for the current user. */
export const registryFileOf = (exe: string, args: ReadonlyArray<string> = []): string => {
  const sections = sectionsOf(exe, args).map(([key, values]) => [
    `[HKEY_CURRENT_USER\\${key}]`,
    ...values.map(([name, value]) => `${name === null ? "@" : quoted(name)}=${quoted(value)}`),
  ])
  return [["Windows Registry Editor Version 5.00"], ...sections]
    .map((lines) => lines.map((line) => `${line}\r\n`).join(""))
    .join("\r\n")
}

export const registryBytesOf = (text: string): Uint8Array => Buffer.from(`\uFEFF${text}`, "utf16le")

/** Whether the answer to the query names this browser. */
export const isOurChoice = (output: string): boolean =>
  output.split(/\r?\n/).some((line) => /^\s*ProgId\s+REG_SZ\s+(\S+)\s*$/i.exec(line)?.[1] === LINK_PROG_ID)
