/*
 * Edits the list of factors in the regression's form. A dropdown turns a column into a factor, a
 * card per main factor sets its effect, nesting, slopes and spread, and buttons add or remove
 * interactions of two fixed factors. Nothing is kept in local state: each control sends a patch
 * through `change`, and the cards are drawn again from the `columns` that come back. Main factors
 * and interactions share one list and are told apart by `interaction`.
 */
import { Button, Checkbox, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { InfoRegular } from '@fluentui/react-icons';
import type { GlmFactor } from '../../../common/document/learningTypes';
import { countOf } from '../../../common/text/countTexts';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { LawEditor } from '../../tables/laws/LawEditor';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { columnOutline } from '../data/columnProfile';
import { factorAssumption, factorForSpec, levelsOf, possibleParents, withFactor } from './groupingFactors';
import { withColumnRole } from './regressionColumns';
import type { RegressionStepProps } from './regressionStep';

/**
 * The option of the nesting dropdown that stands for no parent. Fluent's options are told apart by
 * strings, so the absence of a parent needs one too; the card turns it back into undefined before
 * it reports the choice.
 */
const CROSSED = '';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '8px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  title: { display: 'inline-flex', alignItems: 'center', gap: '6px', fontWeight: 600 },
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    padding: '8px 12px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  end: { display: 'flex', gap: '4px', marginLeft: 'auto' },
  choice: { minWidth: '150px' },
});

/** Columns whose levels have effects of their own. */
export function GroupingFactorsPanel({ columns, table, change }: RegressionStepProps) {
  const styles = useStyles();
  const { candidates, factors, covariates, allFactors } = columns;
  // An interaction is stored as a factor as well, but it has no column, levels or choice of effect
  // of its own. It is split off here so that it gets the short card with a Remove button and is
  // not offered as a parent.
  const main = factors.filter(({ interaction }) => !interaction);
  const crossed = factors.filter(({ interaction }) => interaction);
  // Only main factors are taken out, so a column that is now a numeric regressor or left out can
  // still be picked; `withColumnRole` then changes its role.
  const addable = candidates.filter((name) => !main.some((factor) => factor.name === name));
  // The patch is applied to `allFactors` and not to the `factors` drawn here, and the resulting
  // list replaces the one in the form. Starting from the drawn ones would drop any entry that is
  // in the full list alone.
  const setFactor = (name: string, patch: Partial<GlmFactor> | null) =>
    change({ factors: withFactor(allFactors, name, patch) });
  // Interactions are offered between fixed effects only. A factor that is switched to random drops
  // out of the buttons at the next render.
  const fixed = main.filter(({ effect }) => effect === 'fixed').map(({ name }) => name);
  // Each pair comes up once, because a name is joined only with those after it: A, B and C give A
  // × B, A × C and B × C. A pair that is already crossed is removed whatever its order, so an
  // interaction stored as B, A also takes away the button for A × B.
  const pairs = fixed
    .flatMap((first, i) => fixed.slice(i + 1).map((second) => [first, second]))
    .filter((pair) => !crossed.some(({ interaction }) => pair.every((name) => interaction!.includes(name))));
  return (
    <div className={styles.panel}>
      <div className={styles.row}>
        <AppTooltip
          content="A column of group labels (block, batch, subject, plot, site) whose levels get effects of their own. Fixed: an effect per level, sharing nothing. Random: levels drawn from one population whose spread is learned (partial pooling), so that conclusions extend to levels not in the data."
          relationship="description"
        >
          <span className={styles.title}>
            Grouping factors <InfoRegular fontSize={14} />
          </span>
        </AppTooltip>
        {addable.length > 0 ? (
          <Dropdown
            size="small"
            className={styles.choice}
            aria-label="Add a grouping column"
            placeholder="Add a grouping column…"
            value=""
            selectedOptions={[]}
            onOptionSelect={(_, { optionValue: name }) =>
              name && change((now) => withColumnRole(now, columns, table, name, 'grouping'))
            }
          >
            {addable.map((name) => (
              <Option key={name} value={name}>
                {name}
              </Option>
            ))}
          </Dropdown>
        ) : (
          <MutedText>
            {candidates.length
              ? 'Every column other than the outcome is already a grouping factor: none left to add.'
              : 'None yet: paste data with a column of group labels (block, batch, subject) to add one.'}
          </MutedText>
        )}
        {main.length > 0 ? (
          <MutedText>
            Grouped by{' '}
            {main.map(({ name }) => `${name} (${countOf(levelsOf(table, name).length, 'level')})`).join(', ')}
          </MutedText>
        ) : (
          addable.length > 0 && (
            <MutedText>
              Optional: a column of group labels - block, batch, subject, plot - whose levels get effects of
              their own.
            </MutedText>
          )
        )}
      </div>
      {main.map((factor) => (
        <FactorCard
          key={factor.name}
          factor={factor}
          parents={possibleParents(factor, main)}
          covariates={covariates}
          isNumeric={!columnOutline(table, factor.name).label}
          setFactor={(patch) => setFactor(factor.name, patch)}
          onLeaveOut={() =>
            change({
              factors: withFactor(allFactors, factor.name, null),
              unused: [...columns.unused, factor.name],
              limitNote: undefined,
            })
          }
        />
      ))}
      {crossed.map(({ name, interaction: [first, second] = [] }) => (
        <div key={name} className={styles.card}>
          <div className={styles.row}>
            <strong>{name}</strong>
            <div className={styles.end}>
              <Button size="small" appearance="subtle" onClick={() => setFactor(name, null)}>
                Remove
              </Button>
            </div>
          </div>
          <div>
            <strong>Assumption:</strong> the effect of {first} depends on {second}: an effect per combination
            beyond the two main effects (a two-way interaction). Without it the two act additively.
          </div>
        </div>
      ))}
      {pairs.length > 0 && (
        <div className={styles.row}>
          {pairs.map(([first, second]) => (
            <AppTooltip
              key={`${first} ${second}`}
              content={`Let the effect of ${first} depend on ${second}: an effect per combination of their levels beyond the two main effects (a two-way factorial's interaction).`}
              relationship="description"
            >
              <Button
                size="small"
                onClick={() =>
                  setFactor(`${first} × ${second}`, { effect: 'fixed', interaction: [first, second] })
                }
              >
                Add {first} × {second}
              </Button>
            </AppTooltip>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * What a card gets from the panel. It reports a patch with just the field that was changed, and
 * the panel merges it into the list, so a card needs to know nothing of the other factors but its
 * possible parents.
 */
interface FactorCardProps {
  /**
   * The entry as the form holds it. Its `nestedIn` can name a factor that is not among `parents`,
   * which the card allows for.
   */
  factor: GlmFactor;
  /** The factors that it can be nested in. */
  parents: GlmFactor[];
  /**
   * The numeric regressors. Each is offered as a slope that varies by this factor, if its effects
   * are random.
   */
  covariates: string[];
  /**
   * True when the column's outline has no label. Only then is there a button to use it as a
   * regressor, since a column of text has no single slope.
   */
  isNumeric: boolean;
  /** With null the column is a number like others. */
  setFactor(patch: Partial<GlmFactor> | null): void;
  /**
   * Does more than `setFactor(null)`: the panel also adds the column to the unused ones. With the
   * factor merely removed, the column would count as a regressor instead of being left out.
   */
  onLeaveOut(): void;
}

/**
 * Draws one main factor and spells out what its settings assume. The sentence at the foot is made
 * from the factor in the form it takes in the model, with `parents` at hand to resolve the
 * nesting, so it follows each change of the controls above it.
 */
function FactorCard({ factor, parents, covariates, isNumeric, setFactor, onLeaveOut }: FactorCardProps) {
  const styles = useStyles();
  // Needed by the prior's editor alone, which shows for random effects. It is read for fixed ones
  // too, since a hook must not depend on a condition.
  const meta = useFunctionsMeta();
  // Optional fields get a blank here, so that the editor has a text and `slopes` can be searched
  // and spread without a check.
  const { name, effect, nestedIn, spreadPrior = '', slopes = [] } = factor;
  // Slopes and the prior of the spread make sense only where levels are drawn from a population,
  // so both are hidden for fixed effects. The switch itself sends `effect` and nothing else.
  const isRandom = effect === 'random';
  // The stored parent counts only while it is on offer. With `nestedIn` set to `site` and no
  // `site` among `parents`, the dropdown shows “crossed” rather than selecting an option that it
  // doesn't list.
  const parent = parents.find((each) => each.name === nestedIn)?.name ?? CROSSED;
  return (
    <div className={styles.card}>
      <div className={styles.row}>
        <strong>{name}</strong>
        <SegmentedChoice
          ariaLabel={`Effects of ${name}`}
          value={effect}
          options={[
            ['fixed', 'Fixed effects'],
            ['random', 'Random effects'],
          ]}
          onChange={(next) => setFactor({ effect: next })}
        />
        {parents.length > 0 && (
          <Dropdown
            size="small"
            className={styles.choice}
            aria-label={`Nesting of ${name}`}
            value={parent ? `nested in ${parent}` : 'crossed'}
            selectedOptions={[parent]}
            onOptionSelect={(_, { optionValue }) => setFactor({ nestedIn: optionValue || undefined })}
          >
            <Option value={CROSSED}>crossed (not nested)</Option>
            {parents.map((each) => (
              <Option key={each.name} value={each.name}>
                {`nested in ${each.name}`}
              </Option>
            ))}
          </Dropdown>
        )}
        <div className={styles.end}>
          {isNumeric && (
            <AppTooltip
              content={`Use ${name} as a numeric regressor (one slope) instead of a grouping factor (an effect per level).`}
              relationship="description"
            >
              <Button size="small" appearance="subtle" onClick={() => setFactor(null)}>
                Use as a regressor
              </Button>
            </AppTooltip>
          )}
          <AppTooltip
            content={`Leave ${name} out of the model; its values stay with the data (tick its column to bring it back).`}
            relationship="description"
          >
            <Button size="small" appearance="subtle" onClick={onLeaveOut}>
              Leave out
            </Button>
          </AppTooltip>
        </div>
      </div>
      {isRandom && covariates.length > 0 && (
        <div className={styles.row}>
          Slopes that vary by {name}
          {covariates.map((covariate) => (
            <Checkbox
              key={covariate}
              label={covariate}
              checked={slopes.includes(covariate)}
              onChange={(_, { checked }) =>
                setFactor({
                  slopes: checked ? [...slopes, covariate] : slopes.filter((slope) => slope !== covariate),
                })
              }
            />
          ))}
        </div>
      )}
      {isRandom && (
        <LawEditor
          label={`Spread between ${name}s (τ) prior`}
          value={spreadPrior}
          blankLabel="Default"
          positive
          meta={meta}
          onChange={(law) => setFactor({ spreadPrior: law })}
        />
      )}
      <div>
        <strong>Assumption:</strong>{' '}
        {factorAssumption(factorForSpec(factor, covariates, [factor, ...parents]))}
      </div>
    </div>
  );
}
