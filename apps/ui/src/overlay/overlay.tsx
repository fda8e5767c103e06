import { Intro } from "./intro/index.ts"
import { layers } from "./layers.ts"

/** What lies over the pages. The main process opens and closes the layers; each follows the browser's state by itself. */
export const Overlay = () => (
  <div class="overlay">
    {layers.map(({ name, Placed }) => (
      <Placed key={name} />
    ))}
    <Intro />
  </div>
)
