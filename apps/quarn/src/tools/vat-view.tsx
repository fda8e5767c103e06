/*
 * Draws a French VAT calculator: a form for direction, amount and rate, the three figures that
 * follow from it, and a fixed table of the rates. The input is kept as typed text, and each
 * control hands `change` an object with just the field it sets. The result is not stored: it is
 * worked out from the input whenever the view is drawn, and a null result puts a prompt where the
 * figures would be. The buttons under the figures feed one of them back in as the new amount.
 */
import { Button, type Choice, SegmentedChoice } from "@ferrune/interface/kit"
import { euros } from "../page/numbers.ts"
import { Card, calculator, Figures, NumberField, Picker, Waiting } from "./calculator.tsx"
import { type VatInput, type VatMode, type VatResult, vatResult } from "./vat.ts"

const MODES: ReadonlyArray<Choice<VatMode>> = [
  { value: "ht-to-ttc", label: "HT → TTC" },
  { value: "ttc-to-ht", label: "TTC → HT" },
  { value: "tva-to-total", label: "TVA → Total" },
]

/**
 * As a record over `VatMode` this fails to compile when a new mode has no label; the `MODES` array
 * has no such check and must be extended by hand.
 */
const AMOUNT_LABELS: Readonly<Record<VatMode, string>> = {
  "ht-to-ttc": "Montant HT",
  "ttc-to-ht": "Montant TTC",
  "tva-to-total": "Montant TVA",
}

/**
 * The first of each pair is the text that lands in `rate` and is read as a number, so it has a
 * point where the label shows a comma. "custom" is no number: it makes the form show a field for
 * `customRate`, which is then read instead.
 */
const RATES = [
  ["0", "0% - Exonéré"],
  ["2.1", "2,1% - Taux particulier"],
  ["5.5", "5,5% - Taux réduit"],
  ["10", "10% - Taux intermédiaire"],
  ["20", "20% - Taux normal"],
  ["custom", "Taux personnalisé"],
] as const

type ResultsProps = { readonly result: VatResult; readonly use: (amount: number) => void }

/**
 * `use` gets the unrounded figure, and the caller rounds it. The rate is rounded for display
 * alone: a custom 8.25 reads 8.3% while the sums use 8.25.
 */
const Results = ({ result: { ht, tva, ttc, rate }, use }: ResultsProps) => (
  <div id="tva-results" class="results">
    <h3>Résultats du calcul</h3>
    <Figures
      figures={[
        { id: "tva-ht", name: "Montant HT", value: euros(ht) },
        { id: "tva-tva", name: `TVA (${rate.toFixed(1)}%)`, value: euros(tva), main: true },
        { id: "tva-ttc", name: "Montant TTC", value: euros(ttc) },
      ]}
    />
    <div class="uses">
      <Button onClick={() => use(ht)}>Utiliser HT</Button>
      <Button onClick={() => use(ttc)}>Utiliser TTC</Button>
      <Button onClick={() => use(tva)}>Utiliser TVA</Button>
    </div>
  </div>
)

const MainRates = () => (
  <div>
    <h3>Taux principaux</h3>
    <dl class="pairs">
      {[
        ["Taux normal", "20%"],
        ["Taux intermédiaire", "10%"],
        ["Taux réduit", "5,5%"],
        ["Taux particulier", "2,1%"],
      ].map(([name, rate]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd class="pill">{rate}</dd>
        </div>
      ))}
    </dl>
  </div>
)

const Products = () => (
  <div>
    <h3>Produits concernés</h3>
    <ul class="notes">
      {[
        ["20%", ", produits manufacturés, services"],
        ["10%", ", transports, restauration, rénovation"],
        ["5,5%", ", produits alimentaires, livres"],
        ["2,1%", ", médicaments remboursables, presse"],
      ].map(([rate, products]) => (
        <li key={rate}>
          <b>{rate}</b>
          {products}
        </li>
      ))}
    </ul>
  </div>
)

/** Starts with an amount, so that a newcomer sees at once what the page does. */
const START: VatInput = { mode: "ht-to-ttc", amount: "100", rate: "20", customRate: "" }

/**
 * Using a figure changes the amount but not the mode. With HT → TTC, 100 and 20%, "Utiliser TTC"
 * puts in "120.00", and the next result is 144 with tax.
 */
export const VatCalculator = calculator<VatInput>("VatCalculator", START, (input, change) => {
  // Null for an amount that is negative or no finite number, and for a rate of 0 when the tax is
  // the known figure.
  const result = vatResult(input)
  return (
    <>
      <Card icon="calculator" title="Calculateur TVA" class="form">
        <SegmentedChoice
          label="Sens du calcul"
          options={MODES}
          current={input.mode}
          message={(mode) => ({ mode })}
          send={change}
        />
        <div class="fields">
          <NumberField
            id="tva-amount"
            label={AMOUNT_LABELS[input.mode]}
            placeholder="0,00"
            sign="€"
            value={input.amount}
            typed={(amount) => change({ amount })}
          />
          <Picker
            id="tva-rate"
            label="Taux de TVA"
            value={input.rate}
            options={RATES}
            chosen={(rate) => change({ rate })}
          />
          {input.rate === "custom" ? (
            <NumberField
              id="tva-custom"
              label="Taux personnalisé (%)"
              sign="%"
              value={input.customRate}
              typed={(customRate) => change({ customRate })}
            />
          ) : null}
        </div>
        {result === null ? (
          <Waiting id="tva-empty">Saisissez un montant, le calcul s'affiche instantanément.</Waiting>
        ) : (
          <Results result={result} use={(amount) => change({ amount: amount.toFixed(2) })} />
        )}
      </Card>
      <Card title="Taux de TVA en France" class="columns">
        <MainRates />
        <Products />
      </Card>
    </>
  )
})
