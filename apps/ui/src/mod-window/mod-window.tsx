/** The window of one mod command. */
export const ModWindow = ({ id, command }: { readonly id: string; readonly command: string }) => (
  <div class="mod-window" data-mod={id} data-command={command} />
)
