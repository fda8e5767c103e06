/** Marks what an agent does; its colour is the theme's accent. */
export const AgentOrb = ({ label }: { readonly label?: string }) =>
  label === undefined ? (
    <span class="orb" aria-hidden="true" />
  ) : (
    <span class="orb" role="img" title={label} aria-label={label} />
  )
