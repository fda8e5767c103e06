import type { Till } from "../till.ts"

const attestationMessage = (till: Till, why: string): string => {
  const paper = why === "attestation_invalid" ? "une nouvelle attestation de conformité" : "l'attestation de conformité"
  return till.can("backoffice")
    ? `La vente sans Internet ne marche qu'une fois ${paper} générée par le gérant. Dès que la connexion revient : Réglages, Conformité, « Générer mon attestation », puis signez la partie 2.`
    : `La vente sans Internet n'est pas encore prête : demandez au gérant de générer ${paper} (Réglages, Conformité).`
}

/** Why nothing can be cashed in without the register: for a button, or as a sentence. */
export const offlineSaleMessage = (till: Till, short = false): string => {
  const offline = till.settings.boot.ext?.offline
  if (!offline) {
    return short
      ? "Hors ligne : vente hors ligne non activée"
      : "La vente hors ligne n'est pas activée pour cette boutique : activez-la dans le menu Hors ligne, avec la connexion."
  }
  if (offline.real || till.state.register.training) {
    return short ? "Hors ligne : encaissement impossible" : "Encaissement impossible hors ligne pour le moment."
  }
  const { why = "" } = offline
  if (why === "attestation_required" || why === "attestation_invalid") {
    return short ? "Hors ligne : attestation de conformité à faire" : attestationMessage(till, why)
  }
  return short
    ? "Hors ligne : en formation seulement"
    : "La vente hors ligne réelle n'est pas encore ouverte pour cette boutique (menu Hors ligne), seulement en mode formation."
}
