/** Resolves once the description of a connection names every way to it. */
export const whenGathered = (connection: RTCPeerConnection): Promise<void> =>
  new Promise((resolve) => {
    const check = () => connection.iceGatheringState === "complete" && resolve()
    connection.addEventListener("icegatheringstatechange", check)
    check()
  })
