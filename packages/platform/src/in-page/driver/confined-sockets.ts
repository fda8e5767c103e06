/** Chromium blocks no sockets and calls by their address. */
export const confineSockets = (host: string): void => {
  const { WebSocket } = globalThis
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection", "WebTransport"])
    Reflect.deleteProperty(globalThis, name)
  globalThis.WebSocket = new Proxy(WebSocket, {
    construct: (target, args: [string | URL, ...ReadonlyArray<unknown>], self) => {
      // `host` includes a port that isn't the scheme's default: given `localhost:3000`, a socket
      // to `localhost:3001` throws.
      if (new URL(args[0], location.href).host !== host)
        throw new DOMException("The host is out of reach", "SecurityError")
      // Passing `self` on keeps the prototype of classes that extend `WebSocket`.
      return Reflect.construct(target, args, self) as WebSocket
    },
  })
}
