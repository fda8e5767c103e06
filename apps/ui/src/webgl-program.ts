/** Makes a program of two shaders; after the loss of the context it is one that draws nothing. */
export const programOf = (gl: WebGLRenderingContext, vertex: string, fragment: string): WebGLProgram => {
  const program = gl.createProgram()
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, vertex],
    [gl.FRAGMENT_SHADER, fragment],
  ] as const) {
    const shader = gl.createShader(kind)
    if (shader === null) continue
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
    gl.deleteShader(shader)
  }
  gl.linkProgram(program)
  return program
}

type Value = number | boolean | ReadonlyArray<number> | Float32Array

export type Values = Readonly<Record<string, Value>>

const BY_LENGTH = { 2: "uniform2fv", 3: "uniform3fv", 4: "uniform4fv" } as const

/** `size` is how many numbers make one of its values, for lists of them. */
export const setValue = (
  gl: WebGLRenderingContext,
  program: WebGLProgram,
  name: string,
  value: Value,
  size?: 3 | 4,
): void => {
  const place = gl.getUniformLocation(program, name)
  if (typeof value === "number") gl.uniform1f(place, value)
  else if (typeof value === "boolean") gl.uniform1i(place, value ? 1 : 0)
  else gl[BY_LENGTH[size ?? (value.length as 2 | 3 | 4)]](place, value as Float32Array)
}

/** Draws with the program from now on, with these values. */
export const useProgram = (gl: WebGLRenderingContext, program: WebGLProgram, values: Values): void => {
  gl.useProgram(program)
  for (const [name, value] of Object.entries(values)) setValue(gl, program, name, value)
}
