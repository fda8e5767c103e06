/** The layers that lie over the pages; a later one paints above an earlier one. */
export const Overlay = () => <div class="overlay" />
