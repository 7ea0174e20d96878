import { formatMoney } from '#core/amounts';
import { html, type Markup } from '#core/markup';
import { graphStat, type StatTone } from '../templates/analyticsTemplates';
import { NO_GAP, type LoanGraphModel } from './graphModel';
import { formatLoanGraphMonth, formatPayoffDelta, UNRESOLVED } from './months';

const toneOf = (value: number): StatTone => (value === 0 ? 'neutral' : value > 0 ? 'positive' : 'negative');

/** An amount that is good or bad news, or next to nothing. */
function outcome(amount: number, [nothing, good, bad]: [string, string, string]): [value: string, tone: StatTone] {
  if (Math.abs(amount) < NO_GAP) return [nothing, 'neutral'];
  return [`${formatMoney(Math.abs(amount))} ${amount > 0 ? good : bad}`, toneOf(amount)];
}

const waiting = html`${[
  graphStat('Balance vs Plan', 'Awaiting loan data', 'Add a loan to compare your live balance against the scheduled payoff path.'),
  graphStat('Projected Payoff', 'No schedule', 'The payoff timeline will appear once a loan is created.'),
  graphStat(
    'Interest Outcome',
    'No projection',
    'Interest savings update as payment calibration, overpayments, and refinances are modelled.',
  ),
  graphStat('Capitalised Interest', 'None', 'Negative amortisation alerts will surface here if debt starts compounding.', 'positive'),
]}`;

/** The four answers above the graph. */
export function loanGraphSummary(model: LoanGraphModel, interestSaved: number): Markup {
  const { currentPoint, monthKeys, actualPayoffIndex, baselinePayoffIndex, payoffDeltaMonths, totalCapitalisedInterest } = model;
  if (!currentPoint) return waiting;
  const month = (index: number) => formatLoanGraphMonth(monthKeys[index], 'numeric');
  const [balance, balanceTone] = outcome(currentPoint.balanceGap, ['On plan', 'ahead', 'behind']);
  const [interest, interestTone] =
    actualPayoffIndex === null ? [UNRESOLVED, toneOf(-1)] : outcome(interestSaved, ['No change', 'saved', 'added']);
  const payoffs =
    actualPayoffIndex !== null && baselinePayoffIndex !== null
      ? `${month(actualPayoffIndex)} vs ${month(baselinePayoffIndex)}`
      : 'Balance does not fully clear inside the current payment path.';
  const isCapitalised = totalCapitalisedInterest > NO_GAP;
  return html`${[
    graphStat('Balance vs Plan', balance, `As of ${formatLoanGraphMonth(currentPoint.date, 'numeric')}`, balanceTone),
    graphStat('Projected Payoff', formatPayoffDelta(payoffDeltaMonths), payoffs, toneOf(payoffDeltaMonths ?? -1)),
    graphStat('Interest Outcome', interest, 'Against the calibrated scheduled payment path.', interestTone),
    isCapitalised
      ? graphStat('Capitalised Interest', formatMoney(totalCapitalisedInterest), 'Projected debt added through underpayment.', 'warning')
      : graphStat('Capitalised Interest', 'None', 'No negative amortisation projected.', 'positive'),
  ]}`;
}
