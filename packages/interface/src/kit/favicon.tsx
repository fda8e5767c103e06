import { Component } from "preact"
import { ownAddress } from "./own-address.ts"

type FaviconProps = {
  readonly address: string | null
  readonly initial: string
  /** Whether its page is on its way. */
  readonly loading?: boolean | undefined
}

/** Icons are mostly there at once: a letter before them would only flicker. */
const PATIENCE_MS = 400

type FaviconState = { readonly failed?: string | null; readonly loaded?: string; readonly waited?: boolean }

/**
 * A site's icon. Its initial stands in while there is none, or the site doesn't deliver the one that it names.
 * A single transparent dot says that there is none.
 */
export class Favicon extends Component<FaviconProps, FaviconState> {
  #patience: ReturnType<typeof setTimeout> | undefined

  override componentDidMount() {
    this.#patience = setTimeout(() => this.setState({ waited: true }), PATIENCE_MS)
  }

  override componentDidUpdate({ loading: wasLoading }: FaviconProps) {
    // The site may be within reach again, or have let the user in.
    if (wasLoading && !this.props.loading && this.state.failed) this.setState({ failed: null })
  }

  override componentWillUnmount() {
    clearTimeout(this.#patience)
  }

  override render() {
    const { address, initial } = this.props
    const { failed, loaded, waited } = this.state
    const standIn = (
      <span key="initial" class="favicon placeholder" aria-hidden="true">
        {initial}
      </span>
    )
    if (address === null || address === failed) return standIn
    const fail = () => this.setState({ failed: address })
    const take = ({ currentTarget }: { readonly currentTarget: HTMLImageElement }) =>
      currentTarget.naturalWidth > 1 ? this.setState({ loaded: address }) : fail()
    const isAwaited = waited && address !== loaded
    return [
      isAwaited && standIn,
      <img
        key="icon"
        class={isAwaited ? "favicon awaited" : "favicon"}
        src={ownAddress(address)}
        alt=""
        loading="lazy"
        draggable={false}
        onError={fail}
        onLoad={take}
      />,
    ]
  }
}
