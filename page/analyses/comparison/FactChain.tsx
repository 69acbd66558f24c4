/*
 * Lays out a comparison as a table with a row for each observation and a column for each network.
 * The rows follow the first candidate's chain, and the steps of the others are read at the same
 * row index, so the chains have to list the observations in the same order. Steps carry natural
 * logarithms, which StepText turns into display text and chainTsv turns back into plain numbers
 * for copying. The only state is whether the whole list is shown or just its first rows.
 */
import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { FactStep } from '../../../common/routes/comparisonRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import type { ComparisonFact } from './comparisonFacts';
import { COMPARISON_LIST_LIMIT, ignoresAtUserProbability, plausibilityText } from './comparisonTexts';
import type { ComparedByFacts } from './factComparison';
import { hasDensity } from './factQuestion';
import { SetByUser } from './SetByUser';
import { ShowAllToggle } from './ShowAllToggle';

interface FactChainProps {
  model: Model;
  candidates: readonly ComparedByFacts[];
  facts: readonly ComparisonFact[];
  nameOf(networkId: string): string;
  isSampled: boolean;
}

/** Which observations speak for which network. */
export function FactChain({ model, candidates, facts, nameOf, isSampled }: FactChainProps) {
  const styles = useTableStyles();
  const [all, setAll] = useState(false);
  // The first candidate supplies the labels and the row order, so there must be at least one:
  // destructuring the first element of an empty list would throw.
  const [{ chain }] = candidates;
  return (
    <AnalysisSection
      title="Observation by observation"
      note="The probability each network gives each observation, given those above it. One it ignores is shown in grey, at the probability set under Observations; highlighted when you set it. The plausibility is their product."
      copy={{ what: 'the observation-by-observation table', tsv: () => chainTsv(candidates, nameOf) }}
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table className={styles.table}>
          <thead>
            <tr>
              <th>Observation</th>
              {candidates.map(({ network }) => (
                <th key={network} align="right">
                  {nameOf(network)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {chain.slice(0, all ? undefined : COMPARISON_LIST_LIMIT).map(({ fact: id, label }, row) => {
              // A step whose id is not among the facts still gets its row, but is neither marked
              // as set by the user nor treated as a density.
              const fact = facts.find((each) => each.id === id);
              // Steps that are absent or have no finite log take no part in finding the leader. If
              // none is left, Math.max() gives -Infinity and the count below is 0, so no cell
              // turns bold.
              const logs = candidates.map(({ chain: own }) => own[row]?.log).filter(isFiniteNumber);
              const top = Math.max(...logs);
              // Bold marks a sole leader. Logs of -1.2, -0.7 and -0.7 have two at the top, so
              // nobody is highlighted; with -1.2, -0.9 and -0.7 the last one is. A single
              // candidate has nobody to lead.
              const isAlone = candidates.length > 1 && logs.filter((log) => log === top).length === 1;
              return (
                <tr key={id}>
                  <td>{label}</td>
                  {candidates.map(({ network, chain: own }) => {
                    const step = own[row];
                    // Both conditions are needed: the step says that the calculated result ignored
                    // the observation, the fact says that the user gave the probability.
                    const isUsers = !!step?.ignored && !!fact && ignoresAtUserProbability(fact, network);
                    return (
                      <td
                        key={network}
                        align="right"
                        style={{ fontWeight: isAlone && step?.log === top ? 600 : undefined }}
                      >
                        <StepText {...{ step, isUsers }} isDensity={!!fact && hasDensity(model, fact)} />
                      </td>
                    );
                  })}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      <ShowAllToggle total={chain.length} all={all} what="observations" onToggle={() => setAll(!all)} />
      {isSampled && (
        <MutedText>
          For a network calculated by sampling, each row is the ratio of two separately sampled probabilities
          of the observations, with and without that row. It carries both estimates’ sampling error, so a row
          can be wrong in either direction and, where the true probability is close to 1, can read above 1.
          The rows still multiply to the network’s plausibility.
        </MutedText>
      )}
    </AnalysisSection>
  );
}

interface StepTextProps {
  step: FactStep | undefined;
  /** It counts as the user has set it. */
  isUsers: boolean;
  /**
   * Passed on to plausibilityText, since a density, unlike a probability, can be greater than 1.
   */
  isDensity: boolean;
}

function StepText({ step, isUsers, isDensity }: StepTextProps) {
  // An impossible step reads 0 whatever its log holds, so the log of zero never has to be
  // formatted.
  const text = step?.impossible ? '0' : plausibilityText(step?.log, isDensity);
  // Tested before the grey text, because a step the user has set is also an ignored one and would
  // otherwise lose its highlight.
  if (isUsers)
    return (
      <AppTooltip
        content="Ignored by this network, at the probability you set under Observations."
        relationship="description"
      >
        <SetByUser>{text}</SetByUser>
      </AppTooltip>
    );
  return step?.ignored ? <MutedText>{text}</MutedText> : text;
}

/**
 * Copies the whole chain, even while the table is cut at its limit, and in full precision instead
 * of the rounded display text.
 */
function chainTsv(candidates: readonly ComparedByFacts[], nameOf: FactChainProps['nameOf']) {
  const cell = (step: FactStep | undefined) => {
    if (step?.impossible) return '0';
    // Without a finite log the cell stays empty, so no "NaN" gets into the copied table. A log of
    // about -0.693 is copied as about 0.5, followed by " (ignored)" if the network ignores that
    // observation.
    if (!isFiniteNumber(step?.log)) return '';
    return `${Math.exp(step.log)}${step.ignored ? ' (ignored)' : ''}`;
  };
  return tsvFromRows(
    ['Observation', ...candidates.map(({ network }) => nameOf(network))],
    candidates[0].chain.map(({ label }, row) => [label, ...candidates.map(({ chain }) => cell(chain[row]))]),
  );
}
