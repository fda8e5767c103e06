import { Component } from "preact"
import { ownAddress } from "./own-address.ts"

type FaviconProps = { readonly address: string | null; readonly initial: string }

/**
 * A site's icon. Its initial stands in while there is none, or the site doesn't deliver the one that it names.
 * A single transparent dot says that there is none.
 */
export class Favicon extends Component<FaviconProps, { readonly failed?: string }> {
  override render() {
    const { address, initial } = this.props
    if (address === null || address === this.state.failed)
      return (
        <span class="favicon placeholder" aria-hidden="true">
          {initial}
        </span>
      )
    const fail = () => this.setState({ failed: address })
    return (
      <img
        class="favicon"
        src={ownAddress(address)}
        alt=""
        loading="lazy"
        draggable={false}
        onError={fail}
        onLoad={({ currentTarget }) => currentTarget.naturalWidth > 1 || fail()}
      />
    )
  }
}
