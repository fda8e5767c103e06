import { programOf, useProgram, type Values } from "../../../webgl-program.ts"

/** A program that fills its canvas, one picture at a time. */
type FullScreenProgram = {
  readonly draw: (values: Values) => void
  readonly release: () => void
}

/** Nothing where the sources can't be made into a program, as after the loss of the context. */
export const fullScreenProgram = (
  gl: WebGLRenderingContext,
  vertex: string,
  fragment: string,
): FullScreenProgram | undefined => {
  const program = programOf(gl, vertex, fragment)
  if (gl.getProgramParameter(program, gl.LINK_STATUS) !== true) return undefined
  const triangle = gl.createBuffer()
  gl.bindBuffer(gl.ARRAY_BUFFER, triangle)
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(gl.getAttribLocation(program, "position"), 2, gl.FLOAT, false, 0, 0)
  return {
    draw: (values) => {
      gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight)
      useProgram(gl, program, values)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
    },
    release: () => {
      gl.deleteBuffer(triangle)
      gl.deleteProgram(program)
      gl.getExtension("WEBGL_lose_context")?.loseContext()
    },
  }
}
