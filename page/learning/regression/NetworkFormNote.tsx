/*
 * Tells how the rows will appear as nodes and offers a choice only where both layouts are
 * possible. `networkForm` decides what applies; the branches then go from the most to the least
 * restrictive: no rows, one node for all, a node per row, and last the choice, which writes
 * `layout` to the form.
 */
import { MutedText } from '../../kit/text/MutedText';
import { DataLayoutChoice } from '../data/DataLayoutChoice';
import { networkForm } from './networkForm';
import type { RegressionStepProps } from './regressionStep';

/**
 * By family, and read only where the rows can be summarised. Such a family needs an entry: the
 * text goes into a template, where a missing one would read “undefined”.
 */
const SUMMARIES: Record<string, string> = {
  gaussian:
    'The rows are reduced exactly to their sufficient statistics: one node per coefficient and one for the scatter about the fitted line, however many rows there are.',
  categorical:
    'Rows with the same covariate values are merged into their category counts, a short chain of count nodes per combination of covariate values.',
  bernoulli: 'Rows with the same covariate values are merged into one node: k successes of m rows.',
  poisson: 'Rows with the same covariate values are merged into one node (their counts and exposures added).',
  binomial: 'Rows with the same covariate values are merged into one node (their counts and trials added).',
};

/**
 * Begins with a space because it is added straight after a summary.
 */
const NOTHING_TO_MERGE =
  ' Here no two rows share their covariate values, so there is nothing to merge: a summary helps when covariates repeat (categories, bands, whole numbers).';

/**
 * Read when the family itself prevents a summary. Bernoulli is in both tables, since its link
 * decides.
 */
const EACH_ROW: Record<string, string> = {
  ordinal: 'Each row is one node: a closed-form ordered probit over its levels.',
  bernoulli:
    'Each row is one node: a probit 0/1 outcome cannot be summarised. Choose the Logit link to summarise, or “k successes of m trials per row”.',
};

/** What the network will hold in place of the rows, with a choice where there is one. */
export function NetworkFormNote({ form, columns, table, change }: RegressionStepProps) {
  if (!table.rows.length) return null;
  const { isCollapsed, canSummarise, summaryNodes, mergesNothing, rows } = networkForm(form, columns, table);
  const { family, factors } = columns;
  if (isCollapsed) {
    // One random factor is enough for the longer text, which covers fixed categories too: a fixed
    // block with a random subject gets it. Without factors nothing is added to the sentence.
    const enters = factors.some(({ effect }) => effect === 'random')
      ? ': a fixed category enters as a 0/1 column per level, compared with its first level; a random factor’s levels are drawn from their population, their spread learned'
      : factors.length
        ? ': each category enters as a 0/1 column per level, compared with its first level'
        : '';
    return (
      <MutedText>
        One node holds every row, so the network stays small however many rows there are{enters}.
      </MutedText>
    );
  }
  // Random effects, nesting and interactions are checked before the family, as they tie each row
  // to its own levels whatever the outcome is.
  if (!canSummarise)
    return (
      <MutedText>
        {factors.some(({ effect, nestedIn, interaction }) => effect === 'random' || nestedIn || interaction)
          ? 'Each row is one node: with random effects, a nested factor or an interaction every row carries its own levels’ effects, so the rows are not summarised.'
          : EACH_ROW[family]}
      </MutedText>
    );
  // `rows` is passed twice: as the number of observations and as the number of nodes in the layout
  // with a node per row.
  return (
    <DataLayoutChoice
      value={form.layout}
      onChange={(layout) => change({ layout })}
      summaryNodes={summaryNodes}
      rowNodes={rows}
      rows={rows}
      unit="row"
      summaryText={`${SUMMARIES[family]}${mergesNothing ? NOTHING_TO_MERGE : ''}`}
      rowsText="Every row is its own observed node, so each observation is visible in the network."
    />
  );
}
