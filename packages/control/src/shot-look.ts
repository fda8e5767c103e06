import { Schema } from "effect"
import { optional, optionalPicture } from "./fields.ts"
import { Bytes, ImageFormat } from "./image.ts"

export const ShotBackground = Schema.Literals([
  "auto",
  "transparent",
  "aurora",
  "sunset",
  "ocean",
  "candy",
  "peach",
  "mint",
  "lavender",
  "sky",
  "ember",
  "forest",
  "midnight",
  "graphite",
  "ink",
  "paper",
  "snow",
  "sand",
  "grid",
  "grid-light",
  "dots",
  "dots-dark",
])
export type ShotBackground = typeof ShotBackground.Type

export const ShotFrame = Schema.Literals(["auto", "none", "window", "browser", "phone", "tablet", "laptop"])
export type ShotFrame = typeof ShotFrame.Type

export const ShotTheme = Schema.Literals(["auto", "light", "dark"])
export type ShotTheme = typeof ShotTheme.Type

export const ShotBorder = Schema.Literals(["none", "glass", "solid"])
export type ShotBorder = typeof ShotBorder.Type

export const ShotShadow = Schema.Literals(["none", "soft", "hug", "deep", "hard", "glow"])
export type ShotShadow = typeof ShotShadow.Type

export const ShotPosition = Schema.Literals([
  "center",
  "top",
  "bottom",
  "left",
  "right",
  "top-left",
  "top-right",
  "bottom-left",
  "bottom-right",
])
export type ShotPosition = typeof ShotPosition.Type

export const ShotFit = Schema.Literals(["contain", "width", "height"])
export type ShotFit = typeof ShotFit.Type

export const ShotTilt = Schema.Literals(["none", "left", "right", "up", "down", "iso-left", "iso-right"])
export type ShotTilt = typeof ShotTilt.Type

export const ShotOverlay = Schema.Literals([
  "none",
  "window",
  "blinds",
  "stripes",
  "beams",
  "palm",
  "branch",
  "foliage",
  "canopy",
  "dapple",
  "spotlight",
  "vignette",
])
export type ShotOverlay = typeof ShotOverlay.Type

export const ShotOverlayMode = Schema.Literals(["shade", "light"])
export type ShotOverlayMode = typeof ShotOverlayMode.Type

export const ShotLens = Schema.Literals(["auto", "none", "portrait", "macro", "wide", "tele"])
export type ShotLens = typeof ShotLens.Type

/** How a styled shot looks. Whatever is left out takes its default; who draws the shot refuses numbers out of range. */
export const ShotLook = Schema.Struct({
  canvas: optional(
    Schema.String,
    "Where it will be posted: twitter (the default, 1600x900), linkedin, og, instagram, instagram-portrait, story, product-hunt, dribbble, youtube, github, auto (as large as the shot needs) or WIDTHxHEIGHT",
  ),
  background: optional(
    Schema.String,
    `What lies behind the shot: ${ShotBackground.literals.join(", ")}, or a CSS colour or gradient. Default auto: a mesh of the shot's own colours`,
  ),
  backgroundImage: optionalPicture("A picture to use as the background: a PNG, JPEG or WebP, base64"),
  backgroundBlur: optional(Schema.Finite, "Blur of the background picture, 0-100, default 0"),
  noise: optional(Schema.Finite, "Film grain over the background, 0-100, default 0"),
  frame: optional(
    ShotFrame,
    "What the shot sits in; phone, tablet and laptop are 3D devices. Default auto: browser for a page, phone or tablet for a mobile device, none for an element or a picture",
  ),
  theme: optional(ShotTheme, "Light or dark frame, default by the shot"),
  title: optional(Schema.String, "A window's title or a browser's address, default the page's host in a browser frame"),
  border: optional(ShotBorder, "A band around the shot: frosted glass or a solid mat, default none"),
  radius: optional(Schema.Finite, "Corner radius in canvas pixels, 0-400, default the frame's own"),
  shadow: optional(ShotShadow, "The shadow under the shot, default soft"),
  shadowStrength: optional(Schema.Finite, "Strength of the shadow in percent, 0-200, default 100"),
  padding: optional(Schema.Finite, "Room around the shot in percent of the canvas's shorter side, 0-45, default 8"),
  fit: optional(
    ShotFit,
    "contain (the default) shows all of the shot; width or height fills that side and lets the rest bleed off",
  ),
  zoom: optional(Schema.Finite, "Percent of the fitted size, 10-400, default 100"),
  position: optional(ShotPosition, "The edge or corner that the shot is held to, default center"),
  offsetX: optional(Schema.Finite, "Nudge right in percent of the canvas's width, -100 to 100, default 0"),
  offsetY: optional(Schema.Finite, "Nudge down in percent of the canvas's height, -100 to 100, default 0"),
  tilt: optional(ShotTilt, "Turns the shot in space; with zoom and position, a close-up. Default none"),
  rotate: optional(Schema.Finite, "Degrees clockwise, -180 to 180, default 0"),
  overlay: optional(ShotOverlay, "Light and shadow cast over the whole picture, default none"),
  overlayMode: optional(
    ShotOverlayMode,
    "shade (the default) darkens what is in shadow; light brightens what the sun reaches",
  ),
  overlayStrength: optional(Schema.Finite, "Strength of the overlay in percent, 0-200, default 100"),
  lens: optional(
    ShotLens,
    "The lens that it is taken through. Default auto: portrait for a tilted shot or a laptop frame, else none",
  ),
  focus: optional(Schema.Finite, "Where a tilted shot is in focus: 0 its nearest edge, 100 its furthest, default 50"),
  lensStrength: optional(Schema.Finite, "Strength of the lens's blur and finish in percent, 0-200, default 100"),
  scale: optional(Schema.Finite, "Image pixels per canvas pixel, 1-3, default 2"),
  format: optional(ImageFormat, "The picture's format, default png"),
  quality: optional(Schema.Int, "0-100 for jpeg and webp, default 92"),
})
export type ShotLook = typeof ShotLook.Type

/** A finished styled shot. */
export const StyledShot = Schema.Struct({
  image: Bytes,
  format: ImageFormat,
  width: Schema.Int,
  height: Schema.Int,
  /** A small JPEG of the same shot. */
  preview: Bytes,
  /** The pictured page was taller than was allowed. */
  cut: Schema.Boolean,
  ms: Schema.Int,
})
export type StyledShot = typeof StyledShot.Type
