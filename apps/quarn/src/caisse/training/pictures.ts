/*
 * Translates the picture addresses of the demo's catalogue into those of pictures imported with
 * the code. An address loses its host, must match one folder and yields a name to look up. Without
 * a match the result is `undefined`, and `toElementTree` then omits the image.
 */
import { PICTURE_HOST } from "./demo-items.ts"
import baguette from "./pictures/baguette.jpg"
import brioche from "./pictures/brioche.jpg"
import chausson from "./pictures/chausson.jpg"
import confiture from "./pictures/confiture.jpg"
import croissant from "./pictures/croissant.jpg"
import eclair from "./pictures/eclair.jpg"
import flan from "./pictures/flan.jpg"
import jusPomme from "./pictures/jus-pomme.jpg"
import milleFeuille from "./pictures/mille-feuille.jpg"
import painCampagne from "./pictures/pain-campagne.jpg"
import painChocolat from "./pictures/pain-chocolat.jpg"
import painComplet from "./pictures/pain-complet.jpg"
import quiche from "./pictures/quiche.jpg"
import sables from "./pictures/sables.jpg"
import sandwich from "./pictures/sandwich.jpg"
import tartePommes from "./pictures/tarte-pommes.jpg"

/**
 * Keys may hold only lower-case letters and hyphens, or the pattern in `pictureFor` won't find
 * them.
 */
const FOODS: Readonly<Record<string, string>> = {
  baguette,
  brioche,
  chausson,
  confiture,
  croissant,
  eclair,
  flan,
  "jus-pomme": jusPomme,
  "mille-feuille": milleFeuille,
  "pain-campagne": painCampagne,
  "pain-chocolat": painChocolat,
  "pain-complet": painComplet,
  quiche,
  sables,
  sandwich,
  "tarte-pommes": tartePommes,
}

/** The demo's pictures, which the page holds itself: it can load nothing. */
export const pictureFor = (address: string): string | undefined => {
  // For example, `/demo/alimentaire/pain-complet.jpg` gives `pain-complet`.
  const name = /^\/demo\/alimentaire\/([a-z-]+)\.jpg$/.exec(address.replace(PICTURE_HOST, ""))?.[1]
  // `Object.hasOwn` keeps a name such as `constructor` from finding an inherited member.
  return name !== undefined && Object.hasOwn(FOODS, name) ? FOODS[name] : undefined
}
