/*
 * Draws the margin calculator, which works in three directions: from two prices to the margin, or
 * from the cost and a margin or coefficient to the selling price. The mode picks the fields from a
 * table, each edit goes back as a change of one named field, and marginResult reads the input
 * again each time the view runs. A null result shows the waiting line; otherwise buttons can copy
 * results back into the input, where the other modes find them.
 */
import { Button, type Choice, SegmentedChoice } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { euros } from "../page/numbers.ts"
import { Card, calculator, Figures, NumberField, Waiting } from "./calculator.tsx"
import { type MarginInput, type MarginMode, type MarginResult, marginResult, marginVerdict } from "./margin.ts"

const MODES: ReadonlyArray<Choice<MarginMode>> = [
  { value: "prices", label: "Prix → Marge" },
  { value: "margin", label: "Marge → Prix" },
  { value: "markup", label: "Coefficient → Prix" },
]

/**
 * Leaves out the mode, so that no text field can be bound to it and overwrite it with typed text.
 */
type FieldName = Exclude<keyof MarginInput, "mode">
type FieldText = {
  readonly id: string
  /**
   * The key of the input that this field reads and writes. The view takes it out and passes the
   * rest on as props of NumberField.
   */
  readonly name: FieldName
  readonly label: string
  readonly placeholder: string
  readonly sign: string
  readonly hint?: string
}

/**
 * The purchase price is asked for in each mode but stored under another name each time, so the
 * caller gives both the DOM id and the input key.
 */
const cost = (id: string, name: FieldName): FieldText => ({
  id,
  name,
  label: "Prix d'achat HT",
  placeholder: "60.00",
  sign: "€",
})

/**
 * The Record type demands an entry for each mode, so a new mode doesn't compile until it has its
 * fields. The order in a list is the order on screen.
 */
const FIELDS: Readonly<Record<MarginMode, ReadonlyArray<FieldText>>> = {
  prices: [
    { id: "mg-selling", name: "selling", label: "Prix de vente TTC", placeholder: "100.00", sign: "€" },
    cost("mg-cost-p", "pricesCost"),
  ],
  margin: [
    cost("mg-cost-m", "marginCost"),
    { id: "mg-margin-pct", name: "margin", label: "Marge souhaitée (%)", placeholder: "40.0", sign: "%" },
  ],
  markup: [
    cost("mg-cost-k", "markupCost"),
    {
      id: "mg-markup-pct",
      name: "markup",
      label: "Coefficient multiplicateur",
      placeholder: "1.67",
      sign: "x",
      hint: "Ex\u00a0: 1,67 pour 67% de marge",
    },
  ],
}

type ResultsProps = { readonly result: MarginResult; readonly change: Send<Partial<MarginInput>> }

/**
 * Writes rounded results into the input as text and leaves the mode alone, so a value meant for
 * another mode appears once that mode is chosen. With a cost of 60 and a margin of 40, the first
 * button stores selling "100.00" together with pricesCost "60.00", and the prices mode then gives
 * 40% again.
 */
const UseButtons = ({ result: { selling, cost, margin }, change }: ResultsProps) => {
  // The decimal point of toFixed is fine in a field, since readNumber takes a point as well as a
  // comma.
  const price = cost.toFixed(2)
  return (
    <div class="uses">
      <Button onClick={() => change({ selling: selling.toFixed(2), pricesCost: price })}>Utiliser prix vente</Button>
      <Button onClick={() => change({ pricesCost: price, marginCost: price, markupCost: price })}>
        Utiliser prix achat
      </Button>
      <Button onClick={() => change({ margin: margin.toFixed(1) })}>Utiliser marge</Button>
    </div>
  )
}

/**
 * Needs a result that isn't null. Its cost is then above zero, so the coefficient never divides by
 * zero: 100 / 60 shows as 1.67x.
 */
const Results = ({ result, change }: ResultsProps) => (
  <div id="mg-results" class="results">
    <h3>Résultats du calcul</h3>
    <div class="verdict">
      <p>
        <b id="mg-pct-main">{result.margin.toFixed(1)}%</b>
        <span class="soft">Taux de marge</span>
      </p>
      <span id="mg-interp" class="pill">
        {marginVerdict(result.margin)}
      </span>
    </div>
    <Figures
      figures={[
        { id: "mg-cost-out", name: "Prix d'achat", value: euros(result.cost) },
        { id: "mg-sell-out", name: "Prix de vente", value: euros(result.selling) },
        { id: "mg-profit-out", name: "Profit", value: euros(result.profit), main: true },
        { id: "mg-coeff-out", name: "Coefficient", value: `${(result.selling / result.cost).toFixed(2)}x` },
      ]}
    />
    <UseButtons result={result} change={change} />
  </div>
)

const Explanation = () => (
  <Card title="Comprendre les marges" class="columns">
    <div>
      <h3>Marge vs Coefficient</h3>
      <ul class="notes">
        <li>
          <b>Marge</b> = (Prix de vente − Prix d'achat) / Prix de vente × 100
        </li>
        <li>
          <b>Coefficient</b> = Prix de vente / Prix d'achat
        </li>
        <li>
          La marge dit quelle part du prix de vente est un profit, le coefficient par combien le prix d'achat est
          multiplié.
        </li>
      </ul>
    </div>
    <div>
      <h3>Conseils pratiques</h3>
      <ul class="notes">
        <li>• Comptez tous les coûts, transport et stockage compris</li>
        <li>• Fixez vos prix en regardant ceux de vos concurrents</li>
        <li>• Jugez la rentabilité d'ensemble plutôt que produit par produit</li>
        <li>• Comparez vos marges d'un exercice à l'autre</li>
      </ul>
    </div>
  </Card>
)

/**
 * Empty texts read as NaN and give no result, so the form opens on the waiting line.
 */
const START: MarginInput = {
  mode: "prices",
  selling: "",
  pricesCost: "",
  marginCost: "",
  margin: "",
  markupCost: "",
  markup: "",
}

export const MarginCalculator = calculator<MarginInput>("MarginCalculator", START, (input, change) => {
  const result = marginResult(input)
  return (
    <>
      <Card icon="calculator" title="Calculateur de Marge" class="form">
        <SegmentedChoice
          label="Sens du calcul"
          options={MODES}
          current={input.mode}
          message={(mode) => ({ mode })}
          send={change}
        />
        <div class="fields">
          {FIELDS[input.mode].map(({ name, ...field }) => (
            <NumberField key={name} {...field} value={input[name]} typed={(text) => change({ [name]: text })} />
          ))}
        </div>
        {result === null ? (
          <Waiting id="mg-empty">Saisissez vos montants, la marge s'affiche ici.</Waiting>
        ) : (
          <Results result={result} change={change} />
        )}
      </Card>
      <Explanation />
    </>
  )
})
