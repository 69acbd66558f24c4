/*
 * Gives a regression its sections on which regressors matter: a strip of what was left out, a
 * table of coefficients against 0, and a comparison with the intercept alone. The buttons
 * calculate nothing here; they hand ids or names to the `actions` passed in, and they are disabled
 * together while `actions.busy` is true. The ids are strings with a fixed form, such as "with:" or
 * "without:" before a regressor's name, and must match what the receiver of the actions expects.
 * For the table, zeroColumns supplies the figures and leaveOutColumn adds the buttons when there
 * is a regression to change.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { coefficientId, regressionTerms } from '../../../common/learning/regressionTerms';
import type { ParameterPosterior } from '../../../common/routes/hypothesisRouteTypes';
import { hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { intervalText, meanWithError } from '../../widgets/charts/figureFormats';
import { exactnessMark } from '../blocks/FigureMarks';
import { bayesColumn } from './BayesFigure';
import { nonzeroStatement } from './ClassicalSection';
import { type FigureColumn, FigureTable, figureTableTsv } from './FigureTable';
import { ParameterLabel } from './PriorBoundWarning';
import type { RegressionActions } from './useRegressionActions';

const useStyles = makeStyles({
  strip: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px 16px',
    padding: '8px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  item: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

/** Tells what comes of a button that compares. */
const NOTHING_YET =
  'as a network of its own and compare the two (Bayes factor) in Model comparison. Nothing is calculated until you say.';

interface RegressionSectionProps {
  spec: GlmSpec;
  actions: RegressionActions;
}

/** What was taken out of the regression and can come back. */
export function LeftOutStrip({ spec, actions }: RegressionSectionProps) {
  const styles = useStyles();
  // Regressors and grouping factors go into one list, regressors first. The prefix of the id tells
  // the actions which kind to restore, and it keeps the React keys apart if a regressor and a
  // factor share a name.
  const items = [
    ...(spec.leftOut ?? []).map(({ name }) => ({ name, what: 'regressor', id: `with:${name}` })),
    ...(spec.leftOutFactors ?? []).map(({ factor: { name } }) => ({
      name,
      what: 'grouping factor',
      id: `withFactor:${name}`,
    })),
  ];
  // With nothing left out, no empty frame is drawn.
  if (!items.length) return null;
  return (
    <div className={styles.strip}>
      Left out of this regression
      {items.map(({ name, what, id }) => (
        <span key={id} className={styles.item}>
          <AppTooltip
            content={`A ${what} left out; its values are kept with the data.`}
            relationship="description"
          >
            <b>{name}</b>
          </AppTooltip>
          <ActionButton
            label="Compare with it"
            tip={`Make this regression with ${name} put back ${NOTHING_YET}`}
            busy={actions.busy}
            onClick={() => actions.compare('Compare with', { ids: [id] })}
          />
          <ActionButton
            label="Put back"
            tip={`Regenerate this network with ${name} again.`}
            busy={actions.busy}
            onClick={() => actions.putBack(name, id)}
          />
        </span>
      ))}
    </div>
  );
}

interface AgainstZeroSectionProps {
  parameters: readonly ParameterPosterior[];
  /** "95%" */
  levelLabel: string;
  /** Of a regression, whose regressors can be left out. */
  regression?: RegressionSectionProps;
}

/** Which coefficients differ from 0. */
export function AgainstZeroSection({ parameters, levelLabel, regression }: AgainstZeroSectionProps) {
  // The section needs at least one coefficient with a sign or inclusion probability. `??` passes
  // on only null or undefined, so a probability of 0 still counts as present.
  if (!parameters.some(({ pPositive, pIncluded }) => (pPositive ?? pIncluded) !== undefined)) return null;
  // The same columns serve the table and the copied text. The buttons are added only for a
  // regression; without one the section just reports.
  const columns = [
    ...zeroColumns(parameters, levelLabel),
    ...(regression ? [leaveOutColumn(regression)] : []),
  ];
  // Inclusion probabilities take precedence over the Bayes factor for ≠ 0, the same choice
  // zeroColumns makes, so the note explains the columns that are there. Change the two together.
  const more = parameters.some(({ pIncluded }) => pIncluded !== undefined)
    ? ' With inclusion probabilities a coefficient is exactly 0 when its regressor is out: its sign is read where it is in, and P(in the model) with its Bayes factor (posterior over prior odds) says whether the regressor belongs at all.'
    : parameters.some((each) => hasBayesFactor(each, 'bfNonzero'))
      ? ' The Bayes factor for ≠ 0 weighs a coefficient against none (Savage–Dickey: its prior density at 0 over its posterior density there); it depends on the prior’s width — a vaguer prior favours 0 more.'
      : '';
  return (
    <AnalysisSection
      title="Against 0"
      note={`Each coefficient’s posterior against 0: the probability it is positive, and whether its ${levelLabel} credible interval leaves 0 out — the Bayesian counterpart of a significant coefficient.${more}`}
      copy={{ what: 'the coefficients against 0', tsv: () => figureTableTsv(columns, parameters) }}
    >
      <FigureTable columns={columns} rows={parameters} />
    </AnalysisSection>
  );
}

type Column = FigureColumn<ParameterPosterior>;

/**
 * One coefficient with pIncluded switches the whole table: it then shows P(in the model) with the
 * Bayes factor for inclusion, in place of the factor for ≠ 0. Coefficients without the value get
 * an empty cell there.
 */
function zeroColumns(parameters: readonly ParameterPosterior[], level: string): Column[] {
  const isSelected = parameters.some(({ pIncluded }) => pIncluded !== undefined);
  const percent = (p: number | undefined) => (p === undefined ? '' : formatProbabilityAsPercent(p));
  const inclusion: Column = {
    head: 'P(in the model)',
    // Bold from 0.75 upwards. A missing probability counts as 0 for the weight of the type only;
    // its text stays empty.
    cell: ({ pIncluded }) => (
      <span style={{ fontWeight: (pIncluded ?? 0) >= 0.75 ? 600 : undefined }}>{percent(pIncluded)}</span>
    ),
    copied: [['P(in the model)', ({ pIncluded }) => pIncluded]],
  };
  return [
    {
      head: 'parameter',
      isText: true,
      cell: ParameterLabel,
      copied: [['parameter', ({ label }) => label]],
    },
    {
      head: 'mean',
      // `|| undefined` turns a false `exact` into undefined, so exactnessMark is given either a
      // truthy value or nothing.
      cell: (row) => (
        <>
          {meanWithError(row)}
          {exactnessMark(row.exact || undefined)}
        </>
      ),
      copied: [['mean', ({ mean }) => mean]],
    },
    {
      head: `${level} interval`,
      cell: intervalText,
      copied: [
        [`${level} from`, ({ lo }) => lo],
        [`${level} to`, ({ hi }) => hi],
      ],
    },
    {
      head: 'P(> 0)',
      // Shown as a percentage but copied as the plain probability, so a spreadsheet can calculate
      // with it.
      cell: ({ pPositive }) => percent(pPositive),
      copied: [['P(> 0)', ({ pPositive }) => pPositive]],
    },
    {
      head: '0 outside the interval',
      isText: true,
      // Anything but a true excludesZero reads "no" on screen, a missing value included, while the
      // copy leaves the field blank.
      cell: ({ excludesZero }) => (excludesZero ? <b>yes</b> : 'no'),
      copied: [[`0 outside the ${level} interval`, ({ excludesZero }) => (excludesZero ? 'yes' : '')]],
    },
    ...(isSelected
      ? [
          inclusion,
          ...bayesColumn(
            parameters,
            'inclusionBf',
            'Bayes factor for in',
            ({ label }) => `${label} in the model, against out`,
          ),
        ]
      : bayesColumn(parameters, 'bfNonzero', 'Bayes factor for ≠ 0', nonzeroStatement)),
  ];
}

/**
 * The map from coefficient to regressor is built once for the column, not again for each row's
 * cell.
 */
function leaveOutColumn({ spec, actions }: RegressionSectionProps): Column {
  const covariates = covariatesByNode(spec);
  return {
    head: '',
    isText: true,
    // Only slopes are in the map. For another coefficient, such as an intercept, the lookup gives
    // undefined and the cell evaluates to false, which React renders as nothing.
    cell({ node }) {
      const name = covariates.get(node);
      return (
        name !== undefined && (
          <>
            <ActionButton
              label="Compare without"
              tip={`Make this regression without ${name} ${NOTHING_YET}`}
              busy={actions.busy}
              onClick={() => actions.compare('Compare without', { ids: [`without:${name}`] })}
            />
            <ActionButton
              label="Leave out"
              tip={`Regenerate this network without ${name}. Its values are kept with the data: tick it again in the regression's Settings to put it back.`}
              busy={actions.busy}
              onClick={() => actions.leaveOut(name)}
            />
          </>
        )
      );
    },
  };
}

/** Which regressor the node of a coefficient belongs to. */
function covariatesByNode(spec: GlmSpec): Map<string, string> {
  // A slope has one coefficient per equation, and each of them leads to the same regressor. With
  // one slope and two equations the map has two entries with one name, so the buttons on either
  // row act on the whole regressor and not on that single coefficient.
  const { terms, equations } = regressionTerms(spec);
  return new Map(
    terms
      .filter(({ kind }) => kind === 'slope')
      .flatMap((term) =>
        equations.map((equation): [string, string] => [coefficientId(term, equation), term.name]),
      ),
  );
}

/** Leads to the comparison with a regression that has no regressor. */
export function AnyRegressorSection({ actions }: Pick<RegressionSectionProps, 'actions'>) {
  // Uses one fixed id, since the comparison drops the regressors together and needs no name.
  return (
    <AnalysisSection
      title="Does any regressor matter?"
      note="The Bayes factor for the regression as it is against the intercept alone (no regressor at all) - the Bayesian counterpart of the overall F (or likelihood-ratio) test. It comes from the two networks' evidence in Model comparison."
    >
      <div>
        <ActionButton
          outlined
          label="Compare with the intercept alone"
          tip={`Make this regression with the intercept alone ${NOTHING_YET}`}
          busy={actions.busy}
          onClick={() => actions.compare('Compare with the intercept alone', { ids: ['interceptOnly'] })}
        />
      </div>
    </AnalysisSection>
  );
}

/**
 * `tip` should say what a click leads to, as the label alone is short. `outlined` is for a button
 * that stands by itself; those within a strip or table cell stay transparent.
 */
interface ActionButtonProps {
  label: string;
  tip: string;
  busy: boolean;
  onClick(): void;
  outlined?: boolean;
}

/**
 * disabledFocusable blocks the click while busy but leaves the button reachable by keyboard, so
 * its tip can still be read and focus is not lost when an action starts.
 */
function ActionButton({ label, tip, busy, onClick, outlined }: ActionButtonProps) {
  return (
    <AppTooltip content={tip} relationship="description">
      <Button
        size="small"
        appearance={outlined ? 'secondary' : 'transparent'}
        style={{ minWidth: 0 }}
        disabledFocusable={busy}
        onClick={onClick}
      >
        {label}
      </Button>
    </AppTooltip>
  );
}
