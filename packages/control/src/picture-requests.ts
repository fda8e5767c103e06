import { Schema } from "effect"
import * as Rpc from "effect/rpc/Rpc"
import { ControlError } from "./control-error.ts"
import { DeviceShot } from "./devices.ts"
import { optional, optionalPicture, tab, timeout, told } from "./fields.ts"
import { ImageFormat } from "./image.ts"
import { CodeResult } from "./results.ts"
import { ShotLook, StyledShot } from "./shot-look.ts"

const error = ControlError

const OwnSize = Schema.Struct({
  name: optional(Schema.String, "Label for the picture"),
  width: told(Schema.Int, "Viewport width in CSS pixels"),
  height: told(Schema.Int, "Viewport height in CSS pixels"),
  mobile: Schema.optionalKey(Schema.Boolean),
})

export const StyledShotRequest = Schema.Struct({
  tab,
  url: optional(
    Schema.String,
    "Picture this URL in an offscreen window of the tab's session, instead of the tab as it is",
  ),
  device: optional(
    Schema.String,
    "Render on this device first: a screenshot_devices preset or WIDTHxHEIGHT. Default laptop when a url is given",
  ),
  fullPage: optional(Schema.Boolean, "The whole page, not just the viewport"),
  ref: optional(Schema.String, "Only this element of the tab"),
  image: optionalPicture("Style this picture instead of a page: a PNG, JPEG or WebP, base64"),
  wait: optional(Schema.Int, "Milliseconds to let a url settle after it loads, default 300"),
  timeout,
  ...ShotLook.fields,
})
export type StyledShotRequest = typeof StyledShotRequest.Type

export const PICTURE_REQUESTS = [
  Rpc.make("screenshot_devices", {
    payload: {
      url: optional(Schema.String, "The page to picture; default the tab's page, in the tab's session"),
      tab,
      devices: optional(
        Schema.Array(Schema.String),
        "Presets: mobile, mobile-small, mobile-landscape, tablet, tablet-landscape, laptop, desktop, desktop-wide (also iphone, ipad, macbook). Default mobile, tablet, laptop, desktop",
      ),
      sizes: optional(Schema.Array(OwnSize), "Your own viewports, besides the devices"),
      fullPage: optional(Schema.Boolean, "The whole page, up to maxHeight, not just the viewport"),
      format: optional(ImageFormat, "Default jpeg: the smallest and fastest"),
      quality: optional(Schema.Int, "0-100 for jpeg and webp, default 80"),
      scale: optional(
        Schema.Finite,
        "Image pixels per CSS pixel, default 1 (small, fast); 0 uses each device's own pixel ratio",
      ),
      maxHeight: optional(
        Schema.Int,
        "Tallest full-page picture in CSS pixels, default 6000 (and never over 16384 image pixels)",
      ),
      wait: optional(Schema.Int, "Milliseconds to let the page settle after it loads, default 300"),
      timeout,
    },
    success: Schema.Array(DeviceShot),
    error,
  }),
  Rpc.make("screenshot_styled", { payload: StyledShotRequest, success: StyledShot, error }),
  Rpc.make("run_code", {
    payload: {
      code: told(
        Schema.String,
        "JavaScript (async function body): call vesk.<request>(payload), await results, return a value; console.log is captured",
      ),
      timeout: optional(Schema.Int, "Milliseconds the script may run, default 60000"),
    },
    success: CodeResult,
    error,
  }),
] as const
