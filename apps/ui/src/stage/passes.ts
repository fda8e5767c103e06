/*
 * Runs a fragment shader over every pixel of a target by drawing one plane that fills it. `passOf`
 * builds the material once and returns a function that sets uniforms and draws, so a pass can be
 * repeated cheaply with new values. The plane and the camera are shared by all passes.
 */
import {
  AddEquation,
  CustomBlending,
  GLSL3,
  Mesh,
  NoBlending,
  OneFactor,
  OrthographicCamera,
  PlaneGeometry,
  RawShaderMaterial,
  type ShaderMaterialParameters,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three"

/**
 * The plane's corners are already clip coordinates, so no camera matrix is applied; `at` runs from
 * 0 to 1.
 */
const VERTEX = `
in vec3 position;
out vec2 at;
void main() {
  at = position.xy * 0.5 + 0.5;
  gl_Position = vec4(position.xy, 0.0, 1.0);
}`

const HEAD = `
precision highp float;
in vec2 at;
out vec4 color;
`

const ADDING = {
  blending: CustomBlending,
  blendEquation: AddEquation,
  blendSrc: OneFactor,
  blendDst: OneFactor,
} as const

type Uniforms = NonNullable<ShaderMaterialParameters["uniforms"]>

/**
 * The renderer asks for a camera, though the shader ignores it.
 */
const camera = new OrthographicCamera()
const plane = new PlaneGeometry(2, 2)

/** One calculation for every pixel of a target; null stands for the canvas. */
export const passOf = (fragment: string, uniforms: Uniforms, adds = false) => {
  const material = new RawShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: HEAD + fragment,
    uniforms,
    glslVersion: GLSL3,
    depthTest: false,
    depthWrite: false,
    ...(adds ? ADDING : { blending: NoBlending }),
  })
  const mesh = new Mesh(plane, material)
  // Culling would judge the plane by a camera that has no say in where it lands.
  mesh.frustumCulled = false
  return (renderer: WebGLRenderer, target: WebGLRenderTarget | null, values: Record<string, unknown> = {}): void => {
    // Values stay set for later calls. A name that is absent from `uniforms` throws here.
    for (const [name, value] of Object.entries(values)) uniforms[name]!.value = value
    renderer.setRenderTarget(target)
    renderer.render(mesh, camera)
  }
}

export const value = <Value>(initial: Value | null = null) => ({ value: initial })
