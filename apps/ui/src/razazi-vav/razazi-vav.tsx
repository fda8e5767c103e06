import type { RazaziVavId } from "@ferrune/protocol"

/** The toolbar of a small window. */
export const RazaziVav = ({ id }: { readonly id: RazaziVavId }) => <div class="razazi-vav" data-window={id} />
