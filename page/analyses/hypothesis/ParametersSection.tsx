/*
 * Shows a set of posteriors as a chart in one of three styles, with the same quantities as a table
 * behind a "The numbers" disclosure. The style and the weights switch are controlled from outside:
 * the component takes them as props and reports changes through callbacks, holding only a ref to
 * the chart's element. On each render numberColumns builds the column definitions, and both the
 * table and the copied TSV read them with the same rows, so the two stay in step. The note under
 * the title is put together from styleNote and from what the parameters contain.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { type ReactNode, useRef } from 'react';
import type { OverallPosterior, ParameterPosterior } from '../../../common/routes/hypothesisRouteTypes';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { DownloadImage } from '../../kit/charts/ChartImageMenu';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { figureText, intervalText, meanWithError } from '../../widgets/charts/figureFormats';
import { Disclosure } from '../blocks/Disclosure';
import { bayesColumn } from './BayesFigure';
import { type FigureColumn, FigureTable, figureTableTsv } from './FigureTable';
import { ParameterPosteriorChart } from './ParameterPosteriorChart';
import { ParameterLabel } from './PriorBoundWarning';
import type { PosteriorMarkStyle } from './posteriorMarks';

/** What is compared: the parameters of one network, or one quantity in several networks. */
export type ComparedThing = 'parameter' | 'network';

/**
 * Each entry holds the style's value, the text on its button and the last part of the downloaded
 * picture's name. The order here is the order of the buttons.
 */
const STYLES: [PosteriorMarkStyle, string, pictureName: string][] = [
  ['curves', 'Curves', 'intervals'],
  ['forest', 'Forest plot', 'forest-plot'],
  ['box', 'Box plot', 'box-plot'],
];

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', gap: '12px 24px', alignItems: 'flex-start' },
  chart: { flex: '0 1 680px', minWidth: 0 },
  aside: {
    display: 'flex',
    flexDirection: 'column',
    flex: '1 1 220px',
    minWidth: 0,
    '& > section:first-child': { marginTop: 0 },
  },
  numbers: { display: 'flex', flexDirection: 'column', gap: '6px' },
  weights: { minHeight: '24px', '& label': { fontSize: '12px', lineHeight: '16px', padding: '4px' } },
});

interface ParametersSectionProps {
  title: string;
  /**
   * Changes wording only: the head of the first column, the style's sentence and the grey note.
   */
  of: ComparedThing;
  parameters: readonly ParameterPosterior[];
  /**
   * Drawn with the parameters and listed after them in the table. An entry with the id
   * 'population' gets special treatment: bold type, a weight of 1 and a mention of the diamond in
   * the forest plot's note.
   */
  overall?: readonly OverallPosterior[];
  /** "95%" */
  levelLabel: string;
  /** Ends the note: from what the figures were computed. */
  basis?: string;
  /**
   * When left out the chart shows curves, and it stays so unless the parent answers onStyle by
   * passing the new style back.
   */
  style?: PosteriorMarkStyle;
  onStyle(style: PosteriorMarkStyle): void;
  /**
   * When left undefined it follows the style: on for the forest plot, off for curves and box
   * plots. A value passed in wins over that, so a parent that stores the switch decides for every
   * style.
   */
  showWeights?: boolean;
  /**
   * Without this callback the checkbox is missing and no weights are drawn, even if showWeights is
   * true.
   */
  onShowWeights?(show: boolean): void;
  /**
   * Start of the picture's file name: a base of "run" with the forest style gives
   * "run-forest-plot".
   */
  fileBase: string;
  /** Figures that belong to the chart. */
  aside?: ReactNode;
}

/** Where each of the compared quantities lies. */
export function ParametersSection({
  title,
  of,
  parameters,
  overall = [],
  levelLabel,
  basis,
  style = 'curves',
  onStyle,
  showWeights = style === 'forest',
  onShowWeights,
  fileBase,
  aside,
}: ParametersSectionProps) {
  const styles = useStyles();
  // Sits on the div around the chart alone, so the element handed to DownloadImage does not
  // contain the figures in aside.
  const chart = useRef<HTMLDivElement>(null);
  // One parameter with a weight is enough. The test is against undefined because a weight of 0 is
  // still a weight to show.
  const hasWeights = !!onShowWeights && parameters.some(({ weight }) => weight !== undefined);
  const pictureName = STYLES.find(([each]) => each === style)?.[2];
  const hasPopulation = overall.some(({ id }) => id === 'population');
  const columns = numberColumns(parameters, of, levelLabel);
  // Overall posteriors come last and carry their id in `overall`. That field is what later tells
  // them from ordinary parameters, both for the row's type style and for the population's weight.
  const rows: NumberRow[] = [...parameters, ...overall.map((each) => ({ ...each, overall: each.id }))];
  // The note's parts may be false or undefined, so they are filtered before joining. With every
  // parameter learned and no basis, just the first two sentences remain, without stray spaces.
  return (
    <AnalysisSection
      title={title}
      note={[
        styleNote(style, of, levelLabel, hasPopulation),
        `Given the data and the prior, the value lies in its ${levelLabel} interval with ${levelLabel} probability.`,
        parameters.some(({ notLearned }) => notLearned) && GREY_NOTE[of],
        basis,
      ]
        .filter(Boolean)
        .join(' ')}
      actions={
        <>
          {hasWeights && (
            <AppTooltip
              content="Each group's share of the population average, as in a random-effects meta-analysis: the inverse of its own sampling variance plus the spread between groups. When the spread between groups is large, the weights even out, however many trials each group has."
              relationship="description"
            >
              <Checkbox
                className={styles.weights}
                label="Weights"
                checked={showWeights}
                onChange={(_, { checked }) => onShowWeights(checked === true)}
              />
            </AppTooltip>
          )}
          <SegmentedChoice ariaLabel="Show as" value={style} options={SHOWN_AS} onChange={onStyle} />
          <DownloadImage baseName={`${fileBase}-${pictureName}`} chart={chart} />
        </>
      }
    >
      <div className={styles.row}>
        <div className={styles.chart} ref={chart}>
          <ParameterPosteriorChart
            {...{ parameters, overall, levelLabel, style }}
            showWeights={hasWeights && showWeights}
          />
        </div>
        {aside && <div className={styles.aside}>{aside}</div>}
      </div>
      <Disclosure closed="The numbers">
        <div className={styles.numbers}>
          <CopyTsvButton what="the numbers" tsv={() => figureTableTsv(columns, rows)} />
          <FigureTable
            columns={columns}
            rows={rows}
            rowStyle={(row) =>
              row.overall
                ? row.overall === 'population'
                  ? { fontWeight: 600 }
                  : { fontStyle: 'italic' }
                : undefined
            }
          />
        </div>
      </Disclosure>
    </AnalysisSection>
  );
}

/**
 * Value and label pairs for the segmented control, without the picture name. The component above
 * can use this constant because it reads it while rendering, after the module has been evaluated.
 */
const SHOWN_AS = STYLES.map(([style, label]) => [style, label] as const);

/**
 * Added to the note only when at least one parameter is marked notLearned.
 */
const GREY_NOTE: Record<ComparedThing, string> = {
  parameter: 'Grey: hardly learned from the data - its posterior is still mostly its prior.',
  network:
    'Grey: hardly learned from its data - its posterior is still mostly its prior, so comparisons with it say little.',
};

/**
 * Curves and box plots return early, so the last lines serve the forest plot. There a parameter is
 * called "a group", while a network keeps its own wording.
 */
function styleNote(style: PosteriorMarkStyle, of: ComparedThing, level: string, hasPopulation: boolean) {
  const one = of === 'network' ? 'a network' : 'a parameter';
  if (style === 'curves')
    return `Each curve is ${one}'s posterior; the dot is its mean and the bar its ${level} credible interval.`;
  if (style === 'box')
    return `A box plot: each box spans the middle half of ${one}'s posterior (25% to 75%), the line in it is the median, the whiskers reach its ${level} credible interval.`;
  // The diamond is explained only if there is a population row, since otherwise the sentence would
  // describe a mark with nothing behind it.
  const diamond = hasPopulation ? '; the diamond is the population average, as wide as its interval' : '';
  return `A forest plot: each square is ${of === 'network' ? one : 'a group'}'s mean, sized by how precisely it is known, on its ${level} credible interval${diamond}.`;
}

/**
 * No column here reads `node`, so rows made from overall posteriors need not supply one. `overall`
 * is undefined on an ordinary parameter's row.
 */
type NumberRow = Omit<ParameterPosterior, 'node'> & { overall?: string };

/**
 * The weight and probability columns appear only if some parameter has the value; overall rows are
 * not consulted. Each column pairs what the cell shows with what is copied: cells are formatted,
 * copies hold the plain numbers, so an interval is one cell but two copied columns.
 */
function numberColumns(
  parameters: readonly ParameterPosterior[],
  of: ComparedThing,
  level: string,
): FigureColumn<NumberRow>[] {
  const has = (key: 'weight' | 'pAbovePopulation') => parameters.some((each) => each[key] !== undefined);
  // The population row stands for the whole of which the groups' weights are shares, hence 1.
  // Other overall rows fall through to their own weight, if they have one.
  const weightOf = ({ weight, overall }: NumberRow) => (overall === 'population' ? 1 : weight);
  // Undefined becomes an empty cell, while a probability of 0 is still formatted as a number.
  const percent = (p: number | undefined) => (p === undefined ? '' : formatProbabilityAsPercent(p));
  return [
    { head: of, isText: true, cell: ParameterLabel, copied: [[of, ({ label }) => label]] },
    {
      head: 'mean',
      isAnswer: true,
      cell: (row) => (
        <>
          {meanWithError(row)}
          {row.exact && <ExactMark tip="Exact: read from the exact law, so it has no sampling error." />}
        </>
      ),
      copied: [['mean', ({ mean }) => mean]],
    },
    { head: 'SD', cell: ({ sd }) => figureText(sd), copied: [['SD', ({ sd }) => sd]] },
    { head: 'median', copied: [['median', ({ median }) => median]] },
    {
      head: `${level} interval`,
      cell: intervalText,
      copied: [
        [`${level} from`, ({ lo }) => lo],
        [`${level} to`, ({ hi }) => hi],
      ],
    },
    ...(has('weight')
      ? [
          {
            head: 'weight',
            cell: (row: NumberRow) => percent(weightOf(row)),
            copied: [['weight in the population average', weightOf]] as const,
          },
        ]
      : []),
    ...(has('pAbovePopulation')
      ? [
          {
            head: 'P(above the population average)',
            cell: ({ pAbovePopulation }: NumberRow) => percent(pAbovePopulation),
            copied: [
              ['P(above the population average)', ({ pAbovePopulation }: NumberRow) => pAbovePopulation],
            ] as const,
          },
        ]
      : []),
    ...bayesColumn<NumberRow>(
      parameters,
      'bfAbovePopulation',
      'Bayes factor for above',
      ({ label }) => `${label} above the population average, against below`,
    ),
    {
      head: '',
      isText: true,
      cell: notLearnedNote,
      copied: [
        ['exact', ({ exact }) => (exact ? 'yes' : 'no')],
        ['not learned from the data', ({ notLearned }) => (notLearned ? 'yes' : '')],
      ],
    },
  ];
}

/**
 * Returns null for a quantity that was learned, which leaves the cell empty. A share of 0.93 reads
 * "93% as wide as its prior"; without a share the default of 1 gives 100%.
 */
function notLearnedNote({ notLearned, sdShareOfPrior = 1 }: NumberRow) {
  if (!notLearned) return null;
  return (
    <AppTooltip
      content={`Its posterior is ${Math.round(100 * sdShareOfPrior)}% as wide as its prior: the data told us almost nothing about it, so its result is mostly the prior.`}
      relationship="description"
    >
      <span>
        <WarningRegular
          fontSize={14}
          style={{ verticalAlign: 'text-bottom', color: 'var(--colorStatusWarningForeground1)' }}
        />{' '}
        not learned from the data
      </span>
    </AppTooltip>
  );
}
