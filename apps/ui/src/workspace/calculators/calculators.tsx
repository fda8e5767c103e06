/*
 * Offers three calculators, for VAT, margin and return, over one shared set of text fields. Typing
 * only stores the text; the view works out the result anew from the fields at each render, so no
 * result is held in the model that could grow stale. The outcome functions parse the texts, hand
 * the numbers to the pure calculations and turn what comes back into lines, or into a sentence
 * when there is nothing to show.
 */
import { SegmentedChoice, TextField } from "@ferrune/interface/kit"
import { component, focusElement, type Next, type Send } from "@ferrune/interface/runtime"
import { marginOf, parseAmount, returnOf, type VatMode, vatOf } from "./calculations.ts"

type Kind = "TVA" | "Marge" | "ROI"
type FieldName = "amount" | "rate" | "cost" | "sale" | "invested" | "revenue" | "charges" | "months"
/**
 * Held as typed, not as numbers, so that an unfinished entry such as "12," stays in its field
 * while the outcome asks for a check.
 */
type Fields = Readonly<Record<FieldName, string>>

type Model = { readonly kind: Kind; readonly mode: VatMode; readonly fields: Fields }

type Message =
  | { readonly _tag: "ChoseKind"; readonly kind: Kind }
  | { readonly _tag: "ChoseMode"; readonly mode: VatMode }
  | { readonly _tag: "Typed"; readonly name: FieldName; readonly text: string }

/**
 * The rate, the charges and the duration start filled, so a first result needs one amount for VAT
 * and two for a return.
 */
const FIRST_FIELDS: Fields = {
  amount: "",
  rate: "20",
  cost: "",
  sale: "",
  invested: "",
  revenue: "",
  charges: "0",
  months: "12",
}

/**
 * The field that takes the focus when a kind is chosen; it must be one that this kind shows.
 */
const FIRST_FIELD: Readonly<Record<Kind, FieldName>> = { TVA: "amount", Marge: "cost", ROI: "invested" }
/**
 * `amount` is left out because its label depends on the chosen mode and is put together in `Vat`.
 */
const LABELS: Readonly<Record<Exclude<FieldName, "amount">, string>> = {
  rate: "Taux (%)",
  cost: "Coût HT",
  sale: "Vente HT",
  invested: "Investi",
  revenue: "Revenus",
  charges: "Charges",
  months: "Durée (mois)",
}
const MODES = [
  { value: "ht-to-ttc", label: "HT" },
  { value: "ttc-to-ht", label: "TTC" },
  { value: "tva-to-total", label: "TVA" },
] as const

/**
 * Gives the field and the focus command the same name; a name built in another way would leave the
 * focus where it is.
 */
const nameOf = (field: FieldName) => `Calculators.${field}`

const update = (model: Model, message: Message): Next<Model, Message> => {
  switch (message._tag) {
    case "ChoseKind":
      // Mode and fields are kept, so going back to a kind finds its amounts again.
      return [{ ...model, kind: message.kind }, [focusElement(nameOf(FIRST_FIELD[message.kind]))]]
    case "ChoseMode":
      return [{ ...model, mode: message.mode }]
    case "Typed":
      return [{ ...model, fields: { ...model.fields, [message.name]: message.text } }]
    default:
      return message satisfies never
  }
}

const euros = (amount: number) => amount.toLocaleString("fr-FR", { style: "currency", currency: "EUR" })
/**
 * Rounds to two decimals at most and adds no zeros: 33.333 becomes "33,33" and 20 stays "20".
 */
const plain = (number: number) => number.toLocaleString("fr-FR", { maximumFractionDigits: 2 })

type Line = readonly [label: string, value: string]
/** The lines of a result, or the sentence that says what is missing. */
export type Outcome = string | ReadonlyArray<Line>

const CHECK = "Vérifiez les montants."

/**
 * Both texts must parse, and VAT as the known amount also needs a rate above zero, since the net
 * is found by dividing by it. For 20 of VAT at 20 % the net is 20 / 0.2 = 100 and the total 120.
 */
export const vatOutcome = (mode: VatMode, { amount, rate }: Pick<Fields, "amount" | "rate">): Outcome => {
  const [sum, percent] = [parseAmount(amount), parseAmount(rate)]
  const vat = sum === undefined || percent === undefined ? undefined : vatOf(mode, sum, percent)
  // `ttc` is the sum of the other two or the typed amount itself, so testing it alone also catches
  // an overflow of the others. Only a really empty amount gets the hint; one of blanks is told to
  // check.
  if (vat === undefined || !Number.isFinite(vat.ttc))
    return amount === "" ? "Saisissez un montant." : "Vérifiez le montant et le taux."
  return [
    ["HT", euros(vat.ht)],
    ["TVA", euros(vat.tva)],
    ["TTC", euros(vat.ttc)],
  ]
}

/**
 * Gives the same profit as a share of the sale and of the cost: 60 sold at 80 leaves 20, which is
 * 25 % of the sale and 33,33 % of the cost. A sale at cost is accepted and shows zero, while a
 * cost of zero is refused, as the second share divides by it.
 */
export const marginOutcome = ({ cost, sale }: Pick<Fields, "cost" | "sale">): Outcome => {
  if (cost === "" || sale === "") return "Indiquez les montants en euros."
  const [paid, earned] = [parseAmount(cost), parseAmount(sale)]
  if (paid === undefined || earned === undefined) return CHECK
  const margin = marginOf(paid, earned)
  if (margin === undefined) return "Coût positif et vente au moins égale au coût requis."
  return [
    ["Marge", euros(margin.profit)],
    ["Sur vente", `${plain(margin.share)} %`],
    ["Sur coût", `${plain(margin.markup)} %`],
  ]
}

/**
 * With 2000 invested, 3000 of revenue, 500 of charges and 6 months, the gain is 2500 and the net
 * 500, so 25 %, and the money is back after 2000 × 6 / 2500 = 4,8 months.
 */
export const returnOutcome = (fields: Pick<Fields, "invested" | "revenue" | "charges" | "months">): Outcome => {
  // Charges and duration aren't tested here because they start filled; once emptied they fail to
  // parse and lead to `CHECK`.
  if (fields.invested === "" || fields.revenue === "") return "Indiquez les montants en euros."
  const [invested, revenue] = [parseAmount(fields.invested), parseAmount(fields.revenue)]
  const [charges, months] = [parseAmount(fields.charges), parseAmount(fields.months)]
  if (invested === undefined || revenue === undefined || charges === undefined || months === undefined) return CHECK
  const result = returnOf(invested, revenue, charges, months)
  if (result === undefined) return "Investissement et durée positifs requis."
  // The last line says "Aucun" when revenue doesn't exceed charges, as the investment then never
  // comes back.
  return [
    ["ROI", `${plain(result.percent)} %`],
    ["Gain net", euros(result.net)],
    ["Retour", result.months === undefined ? "Aucun" : `${plain(result.months)} mois`],
  ]
}

/**
 * The labels serve as keys, so they must differ within one outcome.
 */
const OutcomeLines = ({ outcome }: { readonly outcome: Outcome }) => (
  <output>
    {typeof outcome === "string"
      ? outcome
      : outcome.map(([label, value]) => (
          <span key={label}>
            {label} <b>{value}</b>
          </span>
        ))}
  </output>
)

type ViewProps = { readonly model: Model; readonly send: Send<Message> }
type AmountProps = ViewProps & { readonly name: FieldName; readonly label: string; readonly spoken?: string }

/**
 * `spoken` replaces the visible label for the text field where that one is too terse. The typed
 * text is passed on untouched; nothing is refused or rewritten while typing.
 */
const Amount = ({ model, send, name, label, spoken = label }: AmountProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: TextField is the control
  <label>
    {label}
    <TextField
      label={spoken}
      name={nameOf(name)}
      inputMode="decimal"
      maxLength={14}
      value={model.fields[name]}
      typed={(text) => send({ _tag: "Typed", name, text })}
    />
  </label>
)

const Vat = ({ model, send }: ViewProps) => (
  <>
    <SegmentedChoice
      label="Montant connu"
      options={MODES}
      current={model.mode}
      message={(mode) => ({ _tag: "ChoseMode", mode }) as const}
      send={send}
    />
    <Amount
      model={model}
      send={send}
      name="amount"
      label={`Montant ${MODES.find(({ value }) => value === model.mode)?.label}`}
    />
    <Amount model={model} send={send} name="rate" label={LABELS.rate} spoken="Taux de TVA en pourcentage" />
    <OutcomeLines outcome={vatOutcome(model.mode, model.fields)} />
  </>
)

const Amounts = ({
  model,
  send,
  names,
}: ViewProps & { readonly names: ReadonlyArray<Exclude<FieldName, "amount">> }) => (
  <>
    {names.map((name) => (
      <Amount key={name} model={model} send={send} name={name} label={LABELS[name]} />
    ))}
  </>
)

/**
 * The names listed here must match the fields that the outcome function of the same kind reads, or
 * a needed amount couldn't be typed.
 */
const Calculator = ({ model, send }: ViewProps) => {
  if (model.kind === "TVA") return <Vat model={model} send={send} />
  const isMargin = model.kind === "Marge"
  return (
    <>
      <Amounts
        model={model}
        send={send}
        names={isMargin ? ["cost", "sale"] : ["invested", "revenue", "charges", "months"]}
      />
      <OutcomeLines outcome={isMargin ? marginOutcome(model.fields) : returnOutcome(model.fields)} />
    </>
  )
}

const KINDS = (["TVA", "Marge", "ROI"] as const).map((kind) => ({ value: kind, label: kind }))

export const Calculators = component<{}, Model, Message>({
  name: "Calculators",
  // The focus goes to the amount because the first kind is VAT; the two must change together.
  init: () => [{ kind: "TVA", mode: "ht-to-ttc", fields: FIRST_FIELDS }, [focusElement(nameOf("amount"))]],
  update,
  view: (model, send) => (
    <div class="calculators">
      <SegmentedChoice
        label="Calcul"
        options={KINDS}
        current={model.kind}
        message={(kind) => ({ _tag: "ChoseKind", kind }) as const}
        send={send}
      />
      <Calculator model={model} send={send} />
      <small class="soft">Quarn · Calcul local hors ligne</small>
    </div>
  ),
})
