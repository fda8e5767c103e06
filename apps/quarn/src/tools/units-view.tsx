/*
 * Draws the unit converter: a choice of family, and for the chosen one a panel with value, two
 * units, result and frequent pairs. The state holds one conversion per family, so switching away
 * and back finds the value and units as they were left. Panel and its parts always send a whole
 * conversion, which the outer component files under the family's id. Calculating and swapping are
 * left to the functions beside the unit tables.
 */
import { Button, SegmentedChoice } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { PageIcon } from "../page/icons.tsx"
import { Card, calculator, NumberField, Picker } from "./calculator.tsx"
import { type Conversion, converted, FAMILIES, type Family, type FamilyId, swapped } from "./units.ts"

/** Each family keeps its own value and units. */
type Input = { readonly family: FamilyId } & Readonly<Record<FamilyId, Conversion>>

/**
 * change takes a complete Conversion, so callers spread the current one and override what differs.
 */
type PanelProps = { readonly family: Family; readonly conversion: Conversion; readonly change: Send<Conversion> }

/**
 * Tests for null rather than for an empty look, so a result of "0" is shown as a result. The unit
 * is added only when there is a number for it to follow.
 */
const Result = ({ family, conversion }: Omit<PanelProps, "change">) => {
  const result = converted(family, conversion)
  return (
    <div class="field">
      <span>Résultat</span>
      <output for={`cu-input-${family.id}`} class={result === null ? "soft" : ""}>
        {result === null ? "Entrez une valeur" : result}
        {result === null ? null : <small class="soft"> {conversion.to}</small>}
      </output>
    </div>
  )
}

/**
 * A click sets both units and keeps the typed value, so the result follows at once. The example is
 * fixed text from the table, not a calculation. The title is the key and must be unique within the
 * family.
 */
const Frequent = ({ family, conversion, change }: PanelProps) => (
  <div>
    <h3>Conversions fréquentes</h3>
    <div class="frequent">
      {family.pairs.map(({ from, to, title, example }) => (
        <button key={title} type="button" class="ink" onClick={() => change({ ...conversion, from, to })}>
          <b>{title}</b>
          <small class="soft">{example}</small>
        </button>
      ))}
    </div>
  </div>
)

const Panel = ({ family, conversion, change }: PanelProps) => {
  // Both pickers share one list, so the same unit may be chosen on both sides. The value is then
  // the unit's code, the text its name.
  const options = family.units.map(({ code, name }) => [code, name] as const)
  return (
    <>
      <div class="fields">
        <NumberField
          id={`cu-input-${family.id}`}
          label="Valeur à convertir"
          placeholder="Entrez un nombre…"
          value={conversion.value}
          typed={(value) => change({ ...conversion, value })}
        />
        <Picker
          id={`cu-from-${family.id}`}
          label="Unité de départ"
          value={conversion.from}
          options={options}
          chosen={(from) => change({ ...conversion, from })}
        />
        <Result family={family} conversion={conversion} />
        <Picker
          id={`cu-to-${family.id}`}
          label="Unité de destination"
          value={conversion.to}
          options={options}
          chosen={(to) => change({ ...conversion, to })}
        />
      </div>
      <div class="uses">
        <Button onClick={() => change(swapped(family, conversion))}>
          <PageIcon name="swap" /> Inverser les unités
        </Button>
      </div>
      <Frequent family={family} conversion={conversion} change={change} />
    </>
  )
}

/**
 * Gives each family an empty value and its starting units: length begins as { value: "", from:
 * "m", to: "ft" }.
 */
const conversions = Object.fromEntries(FAMILIES.map(({ id, start: [from, to] }) => [id, { value: "", from, to }]))

/**
 * Object.fromEntries loses the exact keys, hence the cast. The type check therefore doesn't notice
 * if an id of FamilyId has no entry in FAMILIES; such a family would have no conversion here.
 */
const START = { family: "length", ...conversions } as Input

/**
 * The choice passes only an id, so the icon has to be looked up again in the table.
 */
const iconOf = (id: FamilyId) => {
  const family = FAMILIES.find((family) => family.id === id)
  return family === undefined ? null : <PageIcon name={family.icon} />
}

/**
 * The computed key replaces one family's conversion and leaves the others alone. As calculator
 * merges just one level deep, a partial conversion sent here would lose its other fields. The key
 * on Panel makes a new panel for each family, which is harmless because the values live in this
 * state.
 */
export const UnitConverter = calculator<Input>("UnitConverter", START, (input, change) => {
  // find may return undefined as far as the types know, so the panel is drawn only when a family
  // was found.
  const family = FAMILIES.find(({ id }) => id === input.family)
  return (
    <Card icon="swap" title="Convertisseur d'unités" class="form families">
      <SegmentedChoice
        label="Grandeur"
        options={FAMILIES.map(({ id, title }) => ({ value: id, label: title }))}
        current={input.family}
        message={(family) => ({ family })}
        send={change}
        preview={iconOf}
      />
      {family === undefined ? null : (
        <Panel
          key={family.id}
          family={family}
          conversion={input[family.id]}
          change={(conversion) => change({ [family.id]: conversion })}
        />
      )}
    </Card>
  )
})
