export const HOST_DOCUMENT = "/host/index.html"
/** Ends the address of one that comes with a file of the interface. */
export const WITH_FILE = "&file"
/** The number of the first view that is made. */
export const FIRST_VIEW = 1

/** How a host document frames a file of the interface: it may open no windows and never takes the place of the document around it. */
export const FRAMING = {
  allow: "clipboard-read; clipboard-write; autoplay; fullscreen",
  sandbox: "allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
} as const

/** The app that our windows belong to. Raise `version` for a new name, icon or window form to be taken over. */
export const MANIFEST = {
  name: "Ferrune Browser",
  version: "1.0.0",
  id: "/",
  start_url: HOST_DOCUMENT,
  scope: "/",
  isolated_storage: true,
  display: "standalone",
  display_override: ["unframed"],
  icons: [{ src: "/icon.svg", sizes: "any", type: "image/svg+xml" }],
  permissions_policy: {
    "cross-origin-isolated": ["self"],
    "controlled-frame": ["self"],
    "window-management": ["self"],
    "media-playback-while-not-visible": ["self"],
    autoplay: ["*"],
    camera: ["*"],
    microphone: ["*"],
    geolocation: ["*"],
    fullscreen: ["*"],
    "display-capture": ["*"],
    "picture-in-picture": ["*"],
    "encrypted-media": ["*"],
    "clipboard-read": ["*"],
    "clipboard-write": ["*"],
    "screen-wake-lock": ["*"],
    gamepad: ["*"],
    midi: ["*"],
    hid: ["*"],
    "storage-access": ["*"],
    "publickey-credentials-get": ["*"],
    "publickey-credentials-create": ["*"],
    "idle-detection": ["*"],
    "local-fonts": ["*"],
    accelerometer: ["*"],
    gyroscope: ["*"],
    magnetometer: ["*"],
    "ambient-light-sensor": ["*"],
  },
}

/** What Chromium asks about pages is asked of the app first; each call denies whatever it leaves out. */
export const GRANTS = [
  "geolocation",
  "audioCapture",
  "videoCapture",
  "clipboardReadWrite",
  "clipboardSanitizedWrite",
  "windowManagement",
] as const

/** Chromium installs no app without an icon. The windows wear the interface's own `icon.svg`, where it has one. */
export const PLAIN_ICON =
  '<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512"><circle cx="256" cy="256" r="224"/></svg>'
