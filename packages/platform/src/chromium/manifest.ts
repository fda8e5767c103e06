/** The app that our windows belong to. Raise `version` for a new name, icon or window form to be taken over. */
export const MANIFEST = {
  name: "Ferrune Browser",
  version: "1.0.0",
  id: "/",
  start_url: "/host/index.html",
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

export const ICON = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512" width="512" height="512">
<defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1"><stop stop-color="#f08a4b"/><stop offset="1" stop-color="#7a3cf0"/></linearGradient></defs>
<rect x="32" y="32" width="448" height="448" rx="112" fill="url(#g)"/>
<path d="M176 136h168v48H228v56h96v48h-96v96h-52z" fill="#fff"/>
</svg>`
