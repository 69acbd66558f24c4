/*
 * Presents pairs of compared quantities in three blocks: a matrix of which is larger, charts of
 * the differences, and a table with a row for each pair. One set of props feeds them all, and
 * without pairs nothing is drawn. The reader's choice between neighbouring pairs and all pairs
 * changes only the charts. The table's columns are worked out from the pairs themselves, so
 * optional figures such as ratios, equivalence and Bayes factors take up room only where some pair
 * has them, and the same columns produce the copied text.
 */
import { useRef, useState } from 'react';
import type { PairwiseComparison, ParameterFigures } from '../../../common/routes/hypothesisRouteTypes';
import { hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { DownloadImage } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { figureText, intervalText } from '../../widgets/charts/figureFormats';
import { exactnessMark, MeanStatusNote } from '../blocks/FigureMarks';
import { bayesColumn } from './BayesFigure';
import { isDrawn } from './DensityMark';
import { type FigureColumn, FigureTable, figureTableTsv } from './FigureTable';
import { PairwiseDifferenceGrid } from './PairwiseDifferenceGrid';
import type { ComparedThing } from './ParametersSection';
import { ProbabilityGreaterMatrix } from './ProbabilityGreaterMatrix';
import { adjacentPairDifferences, probabilityGreater } from './pairwiseComparison';
import { TailProbability } from './TailProbability';

interface PairSectionsProps {
  of: ComparedThing;
  parameters: readonly ParameterFigures[];
  pairs: readonly PairwiseComparison[];
  /** "95%" */
  levelLabel: string;
  /**
   * Begins the names of the downloaded pictures, as in `${fileBase}-which-is-larger`.
   */
  fileBase: string;
  /**
   * Goes unchanged to the cells that show tail probabilities. It plays no part in the calculations
   * here.
   */
  particles?: number;
  /** Ends the note on Bayes factors: from what they were computed. */
  factorBasis?: string;
}

/** Which of the compared quantities is larger, and by how much. */
export function PairSections(props: PairSectionsProps) {
  // The hooks live in the two inner components, so returning early here does not change the order
  // of hooks between renders.
  if (!props.pairs.length) return null;
  return (
    <>
      <WhichIsLarger {...props} />
      <ByHowMuch {...props} />
    </>
  );
}

function WhichIsLarger({ parameters, pairs, levelLabel, fileBase }: PairSectionsProps) {
  // Points at the element around the matrix, so that the download button, which stands outside it,
  // can find what to turn into a picture.
  const chart = useRef<HTMLDivElement>(null);
  // Builds the text when it is called, not at each render. Probabilities are looked up by node,
  // and labels serve only as headings, so two parameters with the same label still get their own
  // figures. Three parameters give a heading of four cells and three rows of four.
  const matrix = () =>
    tsvFromRows(
      ['P(row > column)', ...parameters.map(({ label }) => label)],
      parameters.map(({ node, label }) => [
        label,
        ...parameters.map((other) => probabilityGreater(pairs, node, other.node)),
      ]),
    );
  return (
    <AnalysisSection
      title="Which is larger"
      note="Each cell is the probability that the row’s value is larger than the column’s. 50% means we cannot tell which is larger — not that they are the same: see the difference and its interval below."
      copy={{ what: 'the matrix', tsv: matrix }}
      actions={<DownloadImage baseName={`${fileBase}-which-is-larger`} chart={chart} />}
    >
      <div ref={chart}>
        <ProbabilityGreaterMatrix parameters={parameters} pairs={pairs} levelLabel={levelLabel} />
      </div>
    </AnalysisSection>
  );
}

const FACTORS_NOTE =
  'Bayes factors: how much the data favour one statement over another — above 1 for the first, below 1 for the second (0.05 is 20 to 1 against); 3, 20 and 150 (or 0.33, 0.05 and 0.007) mark positive, strong and very strong evidence (Kass & Raftery). A > B and “practically the same” compare posterior with prior odds; A ≠ B against A = B is the Savage–Dickey density ratio at a difference of 0, which depends on how wide the prior is (a vaguer prior favours “the same”).';

function ByHowMuch({
  of,
  parameters,
  pairs,
  levelLabel,
  fileBase,
  particles,
  factorBasis,
}: PairSectionsProps) {
  const [showAll, setShowAll] = useState(false);
  // A ranking of k parameters has k − 1 neighbouring pairs, so a choice makes sense only when
  // there are more pairs than that. Four parameters with 6 pairs give 6 > 3 and the control
  // appears; two parameters with 1 pair give 1 > 1 and it does not. Math.max keeps a single pair
  // from offering a choice when the parameter list is shorter than two.
  const hasChoice = pairs.length > Math.max(1, parameters.length - 1);
  // hasChoice is tested again because showAll outlives a change of props: it may still be true
  // when the new pairs offer no choice and no control to switch it back.
  const charted = hasChoice && showAll ? pairs : adjacentPairDifferences(parameters, pairs);
  const between = of === 'network' ? "two networks' values" : 'two parameters';
  const band = pairs.some(({ delta }) => delta !== undefined)
    ? '; the grey band is "practically the same"'
    : '';
  // Built from all pairs, not from the charted ones, so the table and its copy stay complete
  // whichever charts are chosen.
  const columns = pairColumns(pairs, levelLabel, particles);
  return (
    <>
      {pairs.some(({ difference }) => isDrawn(difference.density)) && (
        <AnalysisSection
          title="By how much"
          note={`Each chart is the difference between ${between}. The blue area is the probability the first is larger, the red area that the second is${band}. A narrow curve around zero means they are the same; a wide one means we don't know.`}
          actions={
            hasChoice && (
              <>
                Charts for
                <SegmentedChoice<boolean>
                  ariaLabel="Charts for"
                  value={showAll}
                  options={[
                    [false, 'Neighbours in the ranking'],
                    [true, `All ${pairs.length} pairs`],
                  ]}
                  onChange={setShowAll}
                />
              </>
            )
          }
        >
          <PairwiseDifferenceGrid pairs={charted} baseName={fileBase} />
        </AnalysisSection>
      )}
      <AnalysisSection
        title="Every pair"
        copy={{ what: 'every pair', tsv: () => figureTableTsv(columns, pairs) }}
      >
        <FigureTable columns={columns} rows={pairs} />
        {hasPairFactors(pairs) && (
          <MutedText>
            {FACTORS_NOTE} {factorBasis}
          </MutedText>
        )}
      </AnalysisSection>
    </>
  );
}

/**
 * The default lets a caller pass undefined and get false. A pair counts if it has bfGreater or
 * bfDiffer; bfEquivalent alone does not count, and its column in the table therefore comes only
 * together with the others.
 */
export function hasPairFactors(pairs: readonly PairwiseComparison[] = []): boolean {
  return pairs.some((pair) => hasBayesFactor(pair, 'bfGreater') || hasBayesFactor(pair, 'bfDiffer'));
}

type Pair = PairwiseComparison;

/**
 * Puts the columns together for these particular pairs. Each optional group is an array that is
 * empty when no pair needs it, so spreading it into the result adds nothing and leaves the order
 * of the other columns alone.
 */
function pairColumns(
  pairs: readonly Pair[],
  level: string,
  particles: number | undefined,
): FigureColumn<Pair>[] {
  // The heading has room for one margin, which is the delta of the first pair that has
  // pEquivalent. If there is no such pair, or it has no delta, margin stays undefined and the
  // column is left out.
  const margin = pairs.find(({ pEquivalent }) => pEquivalent !== undefined)?.delta;
  // Makes the column for either kind of ratio, as the two differ only in key and headings. One
  // pair with the ratio is enough to bring the column in.
  const ratioColumn = (key: 'ratio' | 'oddsRatio', head: string, copiedAs: string): FigureColumn<Pair>[] =>
    pairs.some((pair) => pair[key])
      ? [
          {
            head: `${head} (${level})`,
            // The computed key picks the ratio or the odds ratio from the pair. A pair without it
            // shows a dash here, and the optional chaining in copied yields undefined for it.
            cell({ [key]: ratio }) {
              if (!ratio) return '—';
              return (
                <>
                  {figureText(ratio.median)} ({intervalText(ratio)})
                  <MeanStatusNote summary={ratio} />
                  {exactnessMark(ratio.exact)}
                </>
              );
            },
            copied: [
              [copiedAs, (pair) => pair[key]?.median],
              [`${level} from`, (pair) => pair[key]?.lo],
              [`${level} to`, (pair) => pair[key]?.hi],
            ],
          },
        ]
      : [];
  // The gate is hasPairFactors, the same test that shows the note below the table, so these
  // columns do not appear without their explanation.
  const factors = hasPairFactors(pairs)
    ? [
        ...bayesColumn(
          pairs,
          'bfGreater',
          'Bayes factor A > B',
          ({ labelA, labelB }) => `${labelA} > ${labelB}, against ${labelA} < ${labelB}`,
        ),
        ...bayesColumn(pairs, 'bfDiffer', 'Bayes factor A ≠ B', differStatement),
        ...bayesColumn(
          pairs,
          'bfEquivalent',
          'Bayes factor same',
          ({ labelA, labelB }) => `${labelA} and ${labelB} practically the same, against not`,
        ),
      ]
    : [];
  return [
    {
      head: 'A − B',
      isText: true,
      cell: ({ labelA, labelB }) => `${labelA} − ${labelB}`,
      copied: [
        ['A', ({ labelA }) => labelA],
        ['B', ({ labelB }) => labelB],
      ],
    },
    {
      head: 'P(A\u00a0>\u00a0B)',
      isAnswer: true,
      // The sampling error becomes a tip only when it is present and not 0. When there is a tail
      // estimate, the copied figure is that estimate instead of pGreater.
      cell: ({ pGreater, pGreaterTail, pGreaterSe, exact }) => (
        <>
          <TailProbability
            p={pGreater}
            tail={pGreaterTail}
            particles={particles}
            tip={pGreaterSe ? `Sampling error ± ${formatTwoSignificant(pGreaterSe)}` : undefined}
          />
          {exactnessMark(exact)}
        </>
      ),
      copied: [['P(A > B)', ({ pGreater, pGreaterTail }) => pGreaterTail ?? pGreater]],
    },
    {
      head: 'difference',
      cell: ({ difference: { mean, exact } }) => (
        <>
          {figureText(mean)}
          {exactnessMark(exact)}
        </>
      ),
      copied: [['difference', ({ difference }) => difference.mean]],
    },
    {
      head: `${level} interval`,
      cell: ({ difference }) => (
        <>
          {intervalText(difference)}
          {exactnessMark(difference.exact)}
        </>
      ),
      copied: [
        [`${level} from`, ({ difference }) => difference.lo],
        [`${level} to`, ({ difference }) => difference.hi],
      ],
    },
    ...(margin === undefined
      ? []
      : [
          {
            head: `practically the same (|A − B| < ${figureText(margin)})`,
            // Other pairs may have brought this column in, so a pair without pEquivalent passes
            // NaN, which keeps the value a number without passing for a real probability such as
            // 0. The copied value stays undefined in that case.
            cell: ({ pEquivalent = Number.NaN, pEquivalentTail }: Pair) => (
              <TailProbability p={pEquivalent} tail={pEquivalentTail} particles={particles} />
            ),
            copied: [
              [
                'P(practically the same)',
                ({ pEquivalent, pEquivalentTail }: Pair) => pEquivalentTail ?? pEquivalent,
              ],
            ] as const,
          },
        ]),
    ...ratioColumn('ratio', 'A ÷ B', 'A / B'),
    ...ratioColumn('oddsRatio', 'odds ratio', 'odds ratio'),
    {
      head: 'beyond the particles',
      copied: [['beyond the particles', beyondParticles]],
    },
    ...factors,
  ];
}

/** Which of the pair's chances are estimates, as no particle tells them. */
function beyondParticles({ pGreaterTail, pEquivalentTail }: Pair): string {
  // A tail value that is defined marks its chance as estimated. With only pGreaterTail the result
  // is "P(A > B): normal approximation"; with both, the two names are joined by a comma before the
  // colon; with neither it is an empty string. The column using this has copied but no cell, so it
  // is described for the copied text only.
  const estimated = [
    ...(pGreaterTail === undefined ? [] : ['P(A > B)']),
    ...(pEquivalentTail === undefined ? [] : ['P(practically the same)']),
  ];
  return estimated.length ? `${estimated.join(', ')}: normal approximation` : '';
}

/**
 * Asks for the two labels and nothing else, so a caller can word the statement without having a
 * whole pair.
 */
export function differStatement({ labelA, labelB }: Pick<Pair, 'labelA' | 'labelB'>): string {
  return `${labelA} ≠ ${labelB}, against ${labelA} = ${labelB} (Savage–Dickey)`;
}
