/*
 * Shows the stored answer of a policy search as a sentence, a ranked table and, when two variables
 * were crossed, a grid. The recommended policy comes from the results themselves, while the
 * ranking is derived here from the runs of the design. Settings are first given full keys within
 * the question's scope, because the names and texts are looked up by those keys. The table and the
 * grid each format figures for the screen but hand the unformatted ones to the clipboard.
 */
import { Badge, makeStyles, mergeClasses } from '@fluentui/react-components';
import type { NodeSetting, PolicyCrossTab, PolicyRun } from '../../../common/routes/causalRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { CausalAnswer, Caveat } from '../causal/CausalAnswer';
import { type CausalScope, fullKeyOf } from '../causal/causalScope';
import { doText, percentText, settingText, spokenFigure } from '../causal/causalTexts';
import type { PolicyQuestion } from './policyQuestion';
import type { PolicyCaseData } from './policyRun';
import {
  figureName,
  figureText,
  figureWords,
  policyCaveats,
  responseShapeText,
  searchText,
} from './policyTexts';

const useStyles = makeStyles({
  frame: { alignSelf: 'flex-start' },
  margin: { background: 'var(--colorNeutralBackground2)', color: 'var(--colorNeutralForeground2)' },
  best: { background: 'var(--colorBrandBackground2)', fontWeight: 600 },
  proof: { marginLeft: '8px', verticalAlign: 'text-bottom' },
  track: { width: '220px' },
  bar: { height: '10px', borderRadius: '2px', background: 'var(--colorNeutralStroke1Pressed)' },
  bestBar: { background: 'var(--colorBrandBackground)' },
});

/**
 * The question gives the wording and the direction of "best", the record gives the figures of one
 * case.
 */
interface PolicyResultProps {
  question: PolicyQuestion;
  record: PolicyCaseData;
}

/** The recommended policy, and how all others did. */
export function PolicyResult({ question, record }: PolicyResultProps) {
  const styles = useStyles();
  const { caseId, results } = record;
  const { recommended, crossTab } = results;
  // May be empty when no run has a finite figure; the table is then not drawn, as it needs at
  // least one run.
  const ranked = rankedRuns(question, results.design);
  // Compares what the policies set, since the recommended policy need not be the same object as
  // the run in the design.
  const isBest = (run: PolicyRun) => isSamePolicy(run.policy, recommended.policy);
  // Skips runs that tie exactly with the recommended one: with 9 recommended and runs of 9, 9 and
  // 7, the next is 7. It is undefined when all the runs tie, and the comparison is then left out
  // of the sentence.
  const next = ranked.find((run) => run.figure !== recommended.figure);
  // Either place may carry the proof, and one of them is enough for the badge.
  const proven = recommended.provenOptimum || results.provenOptimum;
  // Rounds a probability to three significant digits first, so 0.123456 goes on as 0.123. The
  // sentence compares these spoken texts and not the numbers: two figures that read the same are
  // called "hardly better", since "x vs x" would tell the reader nothing.
  const spoken = (value: number) =>
    question.statistic === 'exceedance' ? percentText(Number(value.toPrecision(3))) : spokenFigure(value);
  return (
    <>
      <CausalAnswer
        sentence={
          <>
            The recommended policy{caseId && `, given ${caseId},`} is{' '}
            <b>{policyText(question, recommended.policy)}</b>
            <Badge
              appearance="tint"
              color={proven ? 'success' : 'informative'}
              size="small"
              className={styles.proof}
            >
              {proven ? 'proven' : 'best found'}
            </Badge>
          </>
        }
        figure={spoken(recommended.figure)}
      >
        {figureWords(question)}
        {next && (
          <>
            {spoken(next.figure) === spoken(recommended.figure) ? (
              ', hardly better than'
            ) : (
              <>
                {' '}
                vs <b>{spoken(next.figure)}</b> under
              </>
            )}{' '}
            the next best, {policyText(question, next.policy)}
          </>
        )}
      </CausalAnswer>
      {policyCaveats(question, record).map((caveat) => (
        <Caveat key={caveat}>{caveat}</Caveat>
      ))}
      {results.doseResponse && <span>{responseShapeText(record)}</span>}
      {crossTab?.colNode && (
        <PolicyGrid {...{ question, crossTab }} keys={variableKeys(question, recommended)} />
      )}
      {ranked.length > 0 && <RankedRuns {...{ question, ranked, isBest }} label={results.objective?.label} />}
      <MutedText>{searchText(results)}</MutedText>
    </>
  );
}

/**
 * Replaces each node by its full key, with which the scope can name nodes of other networks too.
 */
function policyText({ scope }: PolicyQuestion, policy: readonly NodeSetting[]): string {
  return doText(
    policy.map((each) => ({ ...each, node: keyOf(each, scope) })),
    scope,
  );
}

/** What a policy sets its variables to. */
function valueTexts({ scope }: PolicyQuestion, { policy }: PolicyRun): string[] {
  return policy.map((each) => settingText({ ...each, node: keyOf(each, scope) }, scope));
}

/** Their keys in the order in which every policy names them, the rows of a grid before its columns. */
function variableKeys({ scope }: PolicyQuestion, { policy }: PolicyRun): string[] {
  // The table takes its headings from the first run and the grid its axes from the recommended
  // policy, so both rely on this common order.
  return policy.map((each) => keyOf(each, scope));
}

/**
 * The scope's network is only the default: a setting that names its own network overrides it,
 * because it is spread last.
 */
function keyOf(setting: NodeSetting, scope: CausalScope): string {
  return fullKeyOf({ network: scope.networkId, ...setting }, scope);
}

/**
 * Goes by position and ignores the nodes, which works only while both policies name the variables
 * in the same order. Values 1, 2 and 2, 1 are therefore different policies.
 */
function isSamePolicy(a: readonly NodeSetting[], b: readonly NodeSetting[]): boolean {
  return (
    a.length === b.length && a.every(({ state, value }, i) => state === b[i].state && value === b[i].value)
  );
}

/** The best first; a policy without a figure is no candidate. */
function rankedRuns({ kind }: PolicyQuestion, design: readonly PolicyRun[]): PolicyRun[] {
  // Turns one comparison into both directions: figures 3, 8, 5 are ranked 3, 5, 8 for "min" and 8,
  // 5, 3 otherwise.
  const sign = kind === 'min' ? 1 : -1;
  // Filtering first keeps NaN out of the comparison, where it would spoil the order, and yields a
  // new array, so that sorting does not reorder the stored design.
  return design.filter(({ figure }) => isFiniteNumber(figure)).sort((a, b) => sign * (a.figure - b.figure));
}

/**
 * The runs must be ranked best first and must not be empty, as the ends of the list give the scale
 * of the bars.
 */
interface RankedRunsProps {
  question: PolicyQuestion;
  ranked: readonly PolicyRun[];
  isBest(run: PolicyRun): boolean;
  /** The objective in the engine's words. */
  label?: string;
}

/** Bars reach from the worst figure to the best. */
function RankedRuns({ question, ranked, isBest, label }: RankedRunsProps) {
  const styles = useStyles();
  const table = useTableStyles();
  const [best, worst] = [ranked[0].figure, ranked.at(-1)!.figure];
  // Both differences change sign together, so the formula serves either direction. For 8, 5, 3
  // with 8 as the best, 5 gets (5 - 3) / (8 - 3) = 0.4; with 3 as the best it gets (5 - 8) / (3 -
  // 8) = 0.6. The floor of 0.06 keeps the worst bar visible, and equal ends give full bars instead
  // of 0 / 0.
  const shareOf = (figure: number) =>
    best === worst ? 1 : Math.max(0.06, (figure - worst) / (best - worst));
  const names = variableKeys(question, ranked[0]).map((key) => `do( ${question.scope.nameOf(key)} )`);
  const name = figureName(question);
  return (
    <AnalysisSection
      title="All runs (ranked)"
      note={`${label ?? `${question.kind} ${question.statistic}`}: each run's figure as the engine read it, and the recommended policy ★.`}
      copy={{
        what: 'the runs',
        // Built only when it is asked for, with the figures as they came and not as the table
        // shows them.
        tsv: () =>
          tsvFromRows(
            [...names, name],
            ranked.map((run) => [...valueTexts(question, run), run.figure]),
          ),
      }}
    >
      <div className={`${table.frame} ${styles.frame}`}>
        <table ref={alignFigures} className={table.table} aria-label="All runs">
          <thead>
            <tr>
              {names.map((each) => (
                <th key={each}>{each}</th>
              ))}
              <th align="right">{name}</th>
              <th className={styles.track}>From the worst to the best</th>
            </tr>
          </thead>
          <tbody>
            {ranked.map((run) => {
              const recommended = isBest(run);
              // The cells follow the order of the headings, and their joined texts serve as the
              // key of the row.
              const values = valueTexts(question, run);
              return (
                <tr key={values.join('|')} className={recommended ? styles.best : undefined}>
                  {values.map((value, i) => (
                    <td key={i}>
                      {recommended && !i && '★ '}
                      {value}
                    </td>
                  ))}
                  <td align="right">
                    <b>{figureText(question, run.figure)}</b>
                  </td>
                  <td>
                    <div
                      className={mergeClasses(styles.bar, recommended && styles.bestBar)}
                      style={{ width: `${100 * shareOf(run.figure)}%` }}
                    />
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

/**
 * Rendered only when the cross table has a column variable, so that there are two keys to name.
 */
interface PolicyGridProps {
  question: PolicyQuestion;
  crossTab: PolicyCrossTab;
  /** Of the variable in the rows, and of that in the columns. */
  keys: readonly string[];
}

/** The figure at all levels of two variables, with the means of rows and columns. */
function PolicyGrid({ question, crossTab, keys }: PolicyGridProps) {
  const styles = useStyles();
  const table = useTableStyles();
  const name = figureName(question);
  const { scope } = question;
  const [row, column] = keys.map(scope.nameOf);
  // The index links levels to their variable: 0 is the row key with the row levels, 1 the column
  // key with the column levels.
  const [rowTexts, columnTexts] = [crossTab.rowLevels, crossTab.colLevels].map((levels, i) =>
    levels.map((value) => settingText({ node: keys[i], value }, scope)),
  );
  const heads = [`${row} \\ ${column}`, ...columnTexts, 'mean'];
  // The mean of a row goes behind its cells, which is how the column of means is told apart below.
  const rows = crossTab.cells.map((cells, i) => [...cells, crossTab.rowMeans[i]]);
  // The means of the columns and then the grand mean, which lands under the column of row means.
  const last = [...crossTab.colMeans, crossTab.grand];
  const best = question.kind === 'min' ? 'lowest' : 'best';
  return (
    <AnalysisSection
      title={`Policy grid — ${name} by ${row} × ${column}`}
      note={`Each cell is ${name} under do(row, column); the margins are the main effects; ★ marks the ${best}.`}
      copy={{
        what: 'the grid',
        // Each line begins with the text of its level, to match the corner heading that comes
        // first in the headings.
        tsv: () =>
          tsvFromRows(heads, [...rows.map((cells, i) => [rowTexts[i], ...cells]), ['mean', ...last]]),
      }}
    >
      <div className={`${table.frame} ${styles.frame}`}>
        <table ref={alignFigures} className={table.table} aria-label="Policy grid">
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
            {rows.map((cells, i) => (
              <tr key={i}>
                <th scope="row">{rowTexts[i]}</th>
                {cells.map((figure, j) => {
                  const isBest = i === crossTab.bestRow && j === crossTab.bestCol;
                  // With three column levels, indexes 0 to 2 are cells and 3 is the mean.
                  const isMean = j === crossTab.colLevels.length;
                  return (
                    <td
                      key={j}
                      align="right"
                      className={isBest ? styles.best : isMean ? styles.margin : undefined}
                    >
                      {figureText(question, figure)}
                      {isBest && ' ★'}
                    </td>
                  );
                })}
              </tr>
            ))}
            <tr>
              <th scope="row">mean</th>
              {last.map((figure, j) => (
                <td key={j} align="right" className={styles.margin}>
                  {figureText(question, figure)}
                </td>
              ))}
            </tr>
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}
