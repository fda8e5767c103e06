/*
 * Draws the return calculator, followed by a scale of grades and a short guide that don't depend
 * on the input. Each edit is stored as text, returnResult derives investment, profit, gain and
 * payback from the texts, and a null result puts the waiting line in place of the figures. Grading
 * and the wording of gain and payback are left to the functions that sit beside the calculation.
 */
import { type Choice, SegmentedChoice } from "@ferrune/interface/kit"
import { euros } from "../page/numbers.ts"
import { Card, calculator, Figures, NumberField, Waiting } from "./calculator.tsx"
import { gainText, gradeOf, paybackText, type ReturnInput, type ReturnResult, returnResult } from "./return.ts"

type Detail = "simple" | "detailed"

const DETAILS: ReadonlyArray<Choice<Detail>> = [
  { value: "simple", label: "Calcul simple" },
  { value: "detailed", label: "Calcul détaillé" },
]

/**
 * The caller must have ruled out null. An investment of 10000 with revenue 15000, costs 2000 and
 * 12 months shows +30.0%, a profit of 13000 euros, the grade that starts at 20 and a payback of
 * 9.2 mois.
 */
const Results = ({ result: { investment, profit, gain, payback } }: { readonly result: ReturnResult }) => {
  // Looked up once, so the badge and the interpretation below come from the same grade.
  const grade = gradeOf(gain)
  return (
    <div id="roi-results" class="results">
      <h3>Résultats de l'analyse</h3>
      <div class="verdict">
        <p>
          <b id="roi-pct">{gainText(gain)}</b>
          <span class="soft">Retour sur Investissement</span>
        </p>
        <span id="roi-badge" class="pill">
          {grade.name}
        </span>
      </div>
      <Figures
        figures={[
          { id: "roi-profit", name: "Profit net", value: euros(profit), main: true },
          { id: "roi-inv-display", name: "Investissement", value: euros(investment) },
          { id: "roi-payback", name: "Délai récupération", value: paybackText(payback) },
          { id: "roi-breakeven", name: "Point mort", value: paybackText(payback) },
        ]}
      />
      <div class="meaning">
        <h3>Interprétation du résultat</h3>
        <p id="roi-interp">{grade.meaning}</p>
      </div>
    </div>
  )
}

/**
 * The ranges are written by hand and nothing ties them to gradeOf, so a threshold changed there
 * must be changed here too. Each lower bound belongs to its own grade, as the comparisons there
 * include it: exactly 50 is "Très bon". The grade name is the key of its row and must not repeat.
 */
const Scale = () => (
  <Card title="Échelle de performance ROI">
    <dl class="pairs">
      {[
        ["Excellent", "ROI ≥ 100%"],
        ["Très bon", "50% ≤ ROI < 100%"],
        ["Bon", "20% ≤ ROI < 50%"],
        ["Moyen", "0% ≤ ROI < 20%"],
        ["Mauvais", "ROI < 0%"],
      ].map(([grade, range]) => (
        <div key={grade}>
          <dt>{grade}</dt>
          <dd class="pill">{range}</dd>
        </div>
      ))}
    </dl>
  </Card>
)

/**
 * The first text of a row is its heading and key, the others are its list lines. A line is its own
 * key too, so it must not repeat within a row. The percentages in the last row restate the
 * thresholds of gradeOf as plain text and have to be kept in step by hand. As const makes each row
 * a tuple, so the type knows that a heading is there.
 */
const GUIDE = [
  ["Types d'Analyse", "Retour en pourcentage", "Profit net", "Délai de récupération", "Point mort"],
  ["Domaines d'Application", "Projets d'entreprise", "Campagnes marketing", "Achat de matériel", "Immobilier locatif"],
  ["Indicateurs Clés", "Excellent : ≥ 100%", "Très bon : de 50 à 100%", "Bon : de 20 à 50%", "Moyen : de 0 à 20%"],
] as const

/**
 * Each text serves as its own key, so it may appear only once.
 */
const SUBJECTS = [
  "calculateur ROI gratuit",
  "retour sur investissement",
  "rentabilité de projet",
  "délai de récupération",
  "point mort",
  "analyse d'investissement",
]

const Guide = () => (
  <Card title="Calculateur ROI, Guide Complet" class="guide">
    <p class="soft">
      Le retour sur investissement compare ce qu'un projet rapporte à ce qu'il a coûté. Il sert à choisir entre
      plusieurs projets, ou à savoir quand une dépense est remboursée.
    </p>
    <div class="columns">
      {GUIDE.map(([title, ...lines]) => (
        <div key={title}>
          <h3>{title}</h3>
          <ul class="notes">
            {lines.map((line) => (
              <li key={line}>• {line}</li>
            ))}
          </ul>
        </div>
      ))}
    </div>
    <ul class="subjects">
      {SUBJECTS.map((subject) => (
        <li key={subject} class="pill">
          {subject}
        </li>
      ))}
    </ul>
  </Card>
)

/**
 * Holds all the fields of ReturnInput, so the whole state can go to returnResult as it is.
 */
type Input = ReturnInput & { readonly detail: Detail }

/**
 * The months start at 1, the value that returnResult also falls back on when that text holds no
 * number. Investment and revenue start empty, which gives null, so the form opens on the waiting
 * line.
 */
const START: Input = { detail: "simple", investment: "", revenue: "", costs: "", months: "1" }

/**
 * Each field sends only its own key, and the merge in calculator keeps the others.
 */
export const ReturnCalculator = calculator<Input>("ReturnCalculator", START, (input, change) => {
  // Figures need just an investment above zero and a revenue of at least zero; empty costs count
  // as 0, so they can appear before that field is filled.
  const result = returnResult(input)
  return (
    <>
      <Card icon="chart" title="Calculateur ROI" class="form">
        <SegmentedChoice
          label="Type de calcul"
          options={DETAILS}
          current={input.detail}
          message={(detail) => ({ detail })}
          send={change}
        />
        <div class="fields">
          <NumberField
            id="roi-investment"
            label="Investissement initial"
            placeholder="10000"
            sign="€"
            value={input.investment}
            typed={(investment) => change({ investment })}
          />
          <NumberField
            id="roi-revenue"
            label="Revenus générés"
            placeholder="15000"
            sign="€"
            value={input.revenue}
            typed={(revenue) => change({ revenue })}
          />
          <NumberField
            id="roi-costs"
            label="Coûts d'exploitation"
            placeholder="2000"
            sign="€"
            hint="Optionnel, coûts hors investissement initial"
            value={input.costs}
            typed={(costs) => change({ costs })}
          />
          <NumberField
            id="roi-period"
            label="Période (mois)"
            placeholder="12"
            value={input.months}
            typed={(months) => change({ months })}
          />
        </div>
        {result === null ? (
          <Waiting id="roi-empty">Saisissez l'investissement et le gain, le ROI s'affiche ici.</Waiting>
        ) : (
          <Results result={result} />
        )}
      </Card>
      <Scale />
      <Guide />
    </>
  )
})
