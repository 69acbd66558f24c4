/*
 * Renders the answer to an effects question in three independent parts: a headline on the
 * strongest policy, a table of contrasts with the reference, and a table of outcome state
 * probabilities. The parts keep no state and only turn finished figures into text. What binds them
 * is position: figures, contrasts and laws are lists in which index i belongs to policy i of the
 * question, and the reference index points into the same order. Filtering such a list too early
 * would therefore attach the wrong label to a figure.
 */
import type { Contrast } from '../../../common/document/resultTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { CausalAnswer } from './CausalAnswer';
import type { EffectsQuestion } from './causalEffectsQuery';
import type { CaseEffects } from './causalEffectsRun';
import { contrastLabel, doText, percentText, signedFigure, spokenChange, spokenFigure } from './causalTexts';
import { policySettings } from './effectPolicies';
import { outcomeEvent, type PolicyFigures } from './PoliciesTable';

/** "do( Dose = High )" */
function policyLabel({ scope, levers, policies }: EffectsQuestion, i: number): string {
  // An index without a policy, such as -1, is treated as a policy that sets nothing.
  const policy = policies[i] ?? [];
  // A variable that was deleted since still belongs to the answer.
  const variables = new Set([...levers, ...policy.map(({ node }) => node)]);
  // The levers come first and the set drops repeats, so the variables keep one order across the
  // labels of all policies.
  return doText(policySettings(policy, [...variables]), scope);
}

interface AnswerProps {
  question: EffectsQuestion;
  caseId: string;
}

interface LargestEffectProps extends AnswerProps {
  figures: readonly PolicyFigures[];
  /** An unmeasured common cause may have made them. */
  isDoubtful: boolean;
}

/** The policy that changes the outcome most: its mean, or the chance of its event in per cent. */
export function LargestEffect({ question, caseId, figures, isDoubtful }: LargestEffectProps) {
  const { scope, outcome, referenceIndex } = question;
  // Strength ignores direction, and an effect that is missing or NaN counts as 0: effects of 0, -3
  // and 2 become 0, 3 and 2.
  const strengths = figures.map(({ effect }) => Math.abs(effect ?? Number.NaN) || 0);
  // The maximum is taken without the reference, but its position is sought in the full list so
  // that it stays a policy index. With strengths 0, 3, 2 and reference 0 the maximum is 3, found
  // at 1. Among equals the first one wins.
  const largest = strengths.indexOf(Math.max(...strengths.filter((_, i) => i !== referenceIndex)), 0);
  // If no policy changes anything, the strengths are 0, 0, 0 and the search stops at the reference
  // when that is first. The headline then moves to the first other policy, here index 1.
  const at = largest === referenceIndex ? strengths.findIndex((_, i) => i !== referenceIndex) : largest;
  // Without a figure at that position both values are undefined, and the sentence speaks of an
  // unknown effect.
  const { effect, mean } = figures[at] ?? {};
  const others = figures.filter((_, i) => i !== referenceIndex);
  const name = scope.nameOf(outcome!);
  const event = outcomeEvent(question);
  const textOf = (value: number | undefined) => spokenFigure(value) + (event ? '%' : '');
  // The outcome's name stands in the middle of the phrase, so the words come as a pair: "makes" …
  // " more likely", or "raises the mean of" with nothing after.
  const [before, after] = effectWords(effect, !!event);
  return (
    <CausalAnswer
      sentence={
        <>
          {isDoubtful && 'If the tables told cause and effect: '}
          {others.length > 1 && 'Of these policies one has the largest effect: '}
          <b>{policyLabel(question, at)}</b> {before} <b>{event ? `${name} = ${event}` : name}</b>
          {after}, given {caseId}.
        </>
      }
      figure={event ? `${spokenChange(effect)} points` : spokenChange(effect)}
    >
      {event ? 'likely' : 'mean'} <b>{textOf(mean)}</b> vs <b>{textOf(figures[referenceIndex]?.mean)}</b>{' '}
      under the reference, {policyLabel(question, referenceIndex)}
    </CausalAnswer>
  );
}

/** What a policy does to the outcome: the words before its name and after it. */
function effectWords(effect: number | undefined, isEvent: boolean): [before: string, after: string] {
  // Undefined and NaN are falsy like 0, but only an exact 0 may claim that nothing changes.
  if (!effect) return [effect === 0 ? 'does not change' : 'has an unknown effect on', ''];
  if (isEvent) return ['makes', effect > 0 ? ' more likely' : ' less likely'];
  return [`${effect > 0 ? 'raises' : 'lowers'} the mean of`, ''];
}

/**
 * The list itself is present, yet the law of a single policy in it can still be missing, hence the
 * optional chaining where laws are read.
 */
type Laws = NonNullable<CaseEffects['outcomeLaws']>;

/** How the whole distribution differs under each policy. */
export function BeyondTheMean({
  question,
  contrasts,
}: {
  question: EffectsQuestion;
  /**
   * Null stands for a policy without contrasts, which keeps the later ones at their index.
   */
  contrasts: readonly (readonly Contrast[] | null)[];
}) {
  const table = useTableStyles();
  // The label is made here, while i is still the policy's index; after this step the positions no
  // longer match the question's policies.
  const others = contrasts.flatMap((own, i) =>
    own && i !== question.referenceIndex ? [{ own, name: `${policyLabel(question, i)} vs reference` }] : [],
  );
  // The first remaining policy decides the rows, and the others are matched to it by name and
  // exact level. Rounding to five significant digits touches the label only: 0.30000000000000004
  // reads as 0.3, while the search still uses the unrounded level. A policy without such a
  // contrast leaves undefined in its column.
  const rows = (others[0]?.own ?? [])
    .filter(({ name }) => name !== 'ace')
    .map((row) => ({
      label: contrastLabel({ ...row, level: row.level && Number(row.level.toPrecision(5)) }),
      values: others.map(
        ({ own }) => own.find(({ name, level }) => name === row.name && level === row.level)?.value,
      ),
    }));
  // Nothing is left when no policy but the reference has contrasts, or when 'ace' was the only
  // one.
  if (!rows.length) return null;
  const heads = ['Contrast', ...others.map(({ name }) => name)];
  return (
    <AnalysisSection
      title="Beyond the mean"
      copy={{
        what: 'the contrasts',
        // The copy takes the unrounded values; the cells on screen show signed, formatted ones.
        tsv: () =>
          tsvFromRows(
            heads,
            rows.map(({ label, values }) => [label, ...values]),
          ),
      }}
    >
      <div className={table.frame}>
        <table
          ref={alignFigures}
          className={table.table}
          style={{ width: '100%' }}
          aria-label="Beyond the mean"
        >
          <thead>
            <tr>
              {heads.map((head, i) => (
                <th key={head} align={i ? 'right' : undefined}>
                  {head}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(({ label, values }) => (
              <tr key={label}>
                <td>{label}</td>
                {values.map((value, i) => (
                  <td key={i} align="right">
                    {signedFigure(value)}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

/** How likely each state of the outcome is under each policy. */
export function OutcomeLawsTable({ question, caseId, laws }: AnswerProps & { laws: Laws }) {
  const table = useTableStyles();
  // The union over all laws, in order of first appearance, so a state that occurs under one policy
  // only still gets a row.
  const labels = [...new Set(laws.flatMap((law) => law?.map(({ label }) => label) ?? []))];
  const heads = ['State', ...laws.map((_, i) => policyLabel(question, i))];
  // A state that a law does not list has probability 0: if one policy's law lists Low and High and
  // another's only High, the second shows 0 for Low.
  const shareOf = (law: Laws[number], label: string) => law?.find((each) => each.label === label)?.value ?? 0;
  return (
    <AnalysisSection
      title={`Outcome distribution under each policy, given ${caseId}`}
      note="P(outcome state | do(policy)) under each policy, given the case."
      copy={{
        what: 'the distributions',
        tsv: () =>
          tsvFromRows(
            heads,
            labels.map((label) => [label, ...laws.map((law) => shareOf(law, label))]),
          ),
      }}
    >
      <div className={table.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={table.table} aria-label="Outcome distributions">
          <thead>
            <tr>
              {heads.map((head, i) => (
                <th key={i} align={i ? 'right' : undefined}>
                  {head}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {labels.map((label) => (
              <tr key={label}>
                <td>{label}</td>
                {laws.map((law, i) => (
                  <td key={i} align="right">
                    {percentText(shareOf(law, label))}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}
