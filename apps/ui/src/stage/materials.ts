/*
 * Makes the three.js materials that the stage's bodies, pictures and light effects are built from.
 * Bodies, glass and lenses get lit materials that mirror the environment; pictures, prints, glows
 * and plain black get unlit ones, whose colour does not depend on it. A new material comes from
 * each call, and that has to stay so: `layered` writes its polygon offset into the material it is
 * given, so one shared by two layers would keep only the last offset.
 */
import {
  AddEquation,
  CustomBlending,
  type Material,
  type MaterialParameters,
  MeshBasicMaterial,
  MeshStandardMaterial,
  OneFactor,
  type Texture,
  ZeroFactor,
} from "three"

export type Finish = "light" | "dark"

const reflective = (color: string, metalness: number, roughness: number, envMapIntensity = 1) =>
  new MeshStandardMaterial({ color, metalness, roughness, envMapIntensity })

/** Added to what lies below, whose cover stays as it is. */
const ADDED: MaterialParameters = {
  blending: CustomBlending,
  blendEquation: AddEquation,
  blendSrc: OneFactor,
  blendDst: OneFactor,
  blendSrcAlpha: ZeroFactor,
  blendDstAlpha: OneFactor,
  transparent: true,
  depthWrite: false,
}

export const aluminium = (finish: Finish, roughness = 0.46): Material =>
  reflective(finish === "light" ? "#dcdcde" : "#58585d", 1, roughness)
export const titanium = (finish: Finish): Material => reflective(finish === "light" ? "#cbc6bc" : "#54545a", 1, 0.36)
export const paper = (finish: Finish): Material => reflective(finish === "light" ? "#d9dadd" : "#17171a", 0, 0.4)
export const glass = (): Material => reflective("#020203", 0, 0.12, 0.14)
export const darkPlastic = (roughness = 0.62): Material => reflective("#0b0b0d", 0, roughness, 0.45)
export const cameraLens = (): Material => reflective("#0c1020", 0, 0.15)
export const black = (): Material => new MeshBasicMaterial({ color: "#000" })
export const screen = (map: Texture): Material => new MeshBasicMaterial({ map })

/**
 * Black without metalness scatters no light of its own, so only the reflection is added to the
 * picture below, scaled by the strength. Fog is off because its colour would be added too, over
 * the whole patch.
 */
export const sheen = (strength: number): Material => {
  const material = reflective("#000", 0, 0.1, strength)
  material.setValues({ ...ADDED, fog: false })
  return material
}

/** Printed or shaded onto a surface. */
export const printed = (map: Texture): Material => new MeshBasicMaterial({ map, transparent: true, depthWrite: false })

/**
 * The map is multiplied by the colour, so black parts of the map add nothing.
 */
export const glowing = (map: Texture, color: MeshBasicMaterial["color"]): Material =>
  new MeshBasicMaterial({ map, color, ...ADDED, fog: false })
