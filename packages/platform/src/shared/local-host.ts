/** Names and addresses that lead to this machine or its neighbours. */
export const LOCAL_HOST =
  /^(localhost|.+\.(localhost|local|lan|internal|home\.arpa)|(127|10|192\.168|169\.254|172\.(1[6-9]|2\d|3[01]))\.[\d.]+|\[.+\])$/
