/*
 * Draws one radio card for each profile that has something to import and hands the id of a picked
 * one to choose. It keeps no state: the caller passes in the chosen profile and draws again when
 * it changes.
 */
import { RadioOption } from "@ferrune/interface/kit"
import type { ChromiumProfile } from "@ferrune/protocol"
import { CardContents, initialOf } from "../import-sheet/index.ts"
import { browserColors, importableProfiles, profileContents, profileLabel } from "./profiles.ts"

type Props = {
  readonly profiles: ReadonlyArray<ChromiumProfile>
  readonly chosen: ChromiumProfile
  readonly choose: (id: string) => void
}

/** The browsers that bookmarks and history can come from, one of them chosen. */
export const BrowserCards = ({ profiles, chosen, choose }: Props) => {
  // The cards and the values of the radio group come from this one list, so no value lacks a card.
  // profileLabel gets the full list because it filters for itself.
  const offered = importableProfiles(profiles)
  return (
    <div class="import-cards" role="radiogroup" aria-label="Browser">
      {offered.map((profile) => (
        <RadioOption
          key={profile.id}
          class="import-card"
          values={offered.map(({ id }) => id)}
          value={profile.id}
          selected={chosen.id}
          message={(id) => id}
          send={choose}
        >
          <CardContents
            colours={browserColors[profile.browser]}
            swatch={initialOf(profile.browser)}
            title={profileLabel(profile, profiles)}
            meta={profileContents(profile)}
          />
        </RadioOption>
      ))}
    </div>
  )
}
