export type Uniforms = Readonly<Record<string, number | readonly [number, number] | readonly [number, number, number]>>

/** A program that fills its canvas, one picture at a time. */
type FullScreenProgram = {
  readonly draw: (uniforms: Uniforms) => void
  readonly release: () => void
}

const compile = (gl: WebGLRenderingContext, kind: number, source: string): WebGLShader | null => {
  const shader = gl.createShader(kind)
  if (shader === null) return null
  gl.shaderSource(shader, source)
  gl.compileShader(shader)
  return shader
}

const link = (gl: WebGLRenderingContext, vertex: string, fragment: string): WebGLProgram | null => {
  const [first, second] = [compile(gl, gl.VERTEX_SHADER, vertex), compile(gl, gl.FRAGMENT_SHADER, fragment)]
  const program = gl.createProgram()
  if (first === null || second === null || program === null) return null
  for (const shader of [first, second]) {
    gl.attachShader(program, shader)
    gl.deleteShader(shader)
  }
  gl.linkProgram(program)
  return gl.getProgramParameter(program, gl.LINK_STATUS) === true ? program : null
}

const setUniform = (gl: WebGLRenderingContext, program: WebGLProgram, name: string, value: Uniforms[string]) => {
  const place = gl.getUniformLocation(program, name)
  if (typeof value === "number") gl.uniform1f(place, value)
  else if (value?.length === 2) gl.uniform2f(place, ...value)
  else if (value?.length === 3) gl.uniform3f(place, ...value)
}

/** Nothing where the sources can't be made into a program, as after the loss of the context. */
export const fullScreenProgram = (
  gl: WebGLRenderingContext,
  vertex: string,
  fragment: string,
): FullScreenProgram | undefined => {
  const program = link(gl, vertex, fragment)
  const triangle = gl.createBuffer()
  if (program === null || triangle === null) return undefined
  gl.useProgram(program)
  gl.bindBuffer(gl.ARRAY_BUFFER, triangle)
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(gl.getAttribLocation(program, "position"), 2, gl.FLOAT, false, 0, 0)
  return {
    draw: (uniforms) => {
      gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight)
      for (const [name, value] of Object.entries(uniforms)) setUniform(gl, program, name, value)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
    },
    release: () => {
      gl.deleteBuffer(triangle)
      gl.deleteProgram(program)
      gl.getExtension("WEBGL_lose_context")?.loseContext()
    },
  }
}
