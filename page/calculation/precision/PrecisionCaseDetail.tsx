/*
 * Shows the sampling precision of one case, from a headline down to single figures and networks.
 * Nearly all of it is drawn from an analysis that the caller has made, so the headline, bands,
 * offenders and network table agree with each other. Marks set in the offenders table go up
 * through onMark and come back through the particle settings in the store. Dynamic networks stand
 * apart: their lines are read from stored results and not from the analysis. Widths are handled as
 * fractions until they are put into words.
 */
import { makeStyles, mergeClasses, Select } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { Case, Model, NodeRef } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { PrecisionReport, SharpenedFigure } from '../../../common/document/resultTypes';
import { countOf, grouped } from '../../../common/text/countTexts';
import { wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { dbnPrecisionLine } from '../../engine/routes/dbnRoutes';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip, DelayedTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { exactWord } from '../../model/cases/figureExactness';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { formatProbabilityPercent } from '../../widgets/charts/numberFormats';
import { reachedPrecisionWords } from '../offers/offerTexts';
import { exactOfferCovering } from '../offers/precisionOffers';
import { caseStopText, networkStopText, stopKindWords } from '../run/stopReasonTexts';
import {
  achievedText,
  climbText,
  NETWORK_PRECISION_WORDS,
  type NetworkPrecision,
  NO_ROUTE_BOUND_TEXT,
  type PrecisionAnalysis,
  type PrecisionOffender,
  precisionStatusLine,
  unreachedStateLine,
  widthAllowed,
} from './precisionAnalysis';
import { type PrecisionMark, precisionMark } from './precisionMarks';
import { percentWords } from './precisionWords';
import { figureValue, halfWidthText, sharePercent } from './reportNumbers';
import { type DescribedRun, exactnessOfCase } from './runSummary';

/**
 * Absorbs floating-point rounding where a reached width is compared with the target: 0.05 plus a
 * stray 1e-17 still meets 0.05, while 0.0501 does not.
 */
const MET_TOLERANCE = 1e-12;

/**
 * The zero minimum width lets the column shrink below the natural width of the tables in it, and
 * the long names are cut with an ellipsis.
 */
const useStyles = makeStyles({
  detail: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  headline: { fontWeight: 600 },
  chips: { display: 'flex', flexWrap: 'wrap', gap: '6px' },
  chip: {
    padding: '1px 8px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    fontVariantNumeric: 'tabular-nums',
  },
  table: { width: '100%' },
  name: { maxWidth: '160px', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  mark: { '& select': { height: '22px', minWidth: '104px' } },
  wide: { width: '36%' },
});

/**
 * The analysis has to belong to this case and this run, since nothing here compares them: the
 * target is taken from the run and the figures from the analysis.
 */
interface PrecisionCaseDetailProps {
  dataSet: Case;
  run: DescribedRun;
  analysis: PrecisionAnalysis;
  /** Of all cases together. */
  report: PrecisionReport | null;
  /**
   * Has to write the mark into the model's particle settings, because the table shows what stands
   * there and keeps no choice of its own.
   */
  onMark(node: NodeRef, mark: PrecisionMark): void;
}

/** How precise one case is, network by network and figure by figure. */
export function PrecisionCaseDetail({ dataSet, run, analysis, report, onMark }: PrecisionCaseDetailProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { runStopReason, sharpen } = dataSet;
  // Stays empty when the run gave no reason for stopping; the status line is then worded without
  // one.
  const stopText = runStopReason && caseStopText(model, runStopReason, dataSet.id);
  const climb = climbText(dataSet);
  return (
    <div className={styles.detail}>
      <span className={styles.headline}>{caseHeadline(model, dataSet, analysis, report)}</span>
      <span>{precisionStatusLine(analysis, run.target, run.max, stopText)}</span>
      {analysis.nodesConsidered ? (
        <>
          <span>{achievedText(analysis, run.target, dataSet)}</span>
          <div className={styles.chips}>
            {analysis.achieved.bands.map((count, band) => (
              <span key={BAND_WORDS[band]} className={styles.chip}>
                <b>{grouped(count)}</b> {BAND_WORDS[band]}
              </span>
            ))}
          </div>
          <MutedText>{BANDS_NOTE}</MutedText>
        </>
      ) : (
        <span>No sampled node carries a sampling error.</span>
      )}
      {sharpen && <SharpenedLine figure={sharpen} />}
      <FoldedPart title={offendersTitle(analysis)}>
        <Offenders offenders={analysis.offenders} onMark={onMark} />
      </FoldedPart>
      {analysis.unresolved.length > 0 && (
        <FoldedPart title={`States no particle reached (${analysis.unresolved.length})`}>
          {analysis.unresolved.map((state) => (
            <span key={`${state.networkId} ${state.nodeId} ${state.state}`}>
              {state.nodeName}: {unreachedStateLine(state)}
              {report && (
                <MutedText>
                  {exactOfferCovering(report, dataSet.id, state.nodeId)
                    ? ' An exact route covers it: in Exact routes above.'
                    : ` ${NO_ROUTE_BOUND_TEXT}`}
                </MutedText>
              )}
            </span>
          ))}
        </FoldedPart>
      )}
      {analysis.nodesConsidered > 0 && (
        <FoldedPart title={`Per network (${analysis.networks.length})`}>
          <MutedText>{COUNT_NOTE}</MutedText>
          <NetworksTable networks={analysis.networks} target={run.target} />
        </FoldedPart>
      )}
      <DynamicNetworks caseId={dataSet.id} />
      {climb && (
        <FoldedPart title="The climb">
          <AppTooltip relationship="description" content={CLIMB_TIP}>
            <span>{climb}</span>
          </AppTooltip>
        </FoldedPart>
      )}
    </div>
  );
}

/**
 * Matched by position with the bands of the analysis, narrowest first, so the order and the number
 * of entries must follow the counts there. The words also serve as React keys and must differ from
 * each other.
 */
const BAND_WORDS = ['within ±1%', '±1–2%', '±2–5%', '±5–10%', 'wider than ±10%'];

const BANDS_NOTE =
  'Within ±1% the figure is settled to its third digit; within ±5% it is a sound working figure; wider than ±10% the second digit still moves between runs. Which of these is enough depends on what the figure is for: a figure you will quote can be tightened on its own with Run to precision (one figure).';

const CLIMB_TIP =
  "Each attempt's particle count and the engine's stopping figure: the 90th-percentile node of the worst network. A figure that stops falling with more particles points to a structural cause, not a budget one.";

/**
 * Picks the strongest statement that holds, and the order of the checks matters: exact figures
 * come first, as a particle count would mislead there, then the case without any sampled network,
 * then the precision that the report says was reached, and last an estimate from the spread of the
 * nodes.
 */
function caseHeadline(
  model: Model,
  dataSet: Case,
  { sampled, particles, particlesMin, achieved }: PrecisionAnalysis,
  report: PrecisionReport | null,
): string {
  const exactness = exactnessOfCase(model, dataSet);
  if (exactness === 'exact') return `Every figure ${exactWord(dataSet)}: no sampling error`;
  // Here the static figures are exact and the dynamic networks are the exception, so the case must
  // not be called exact without that rider.
  if (exactness === 'but over time')
    return `Every figure ${exactWord(dataSet)}, but for the dynamic networks`;
  if (!sampled) return 'No network ran under the particle engine.';
  // Networks may have run with different counts: a minimum of 500 and a maximum of 800 read as
  // "500–800", and equal ones as a single number.
  const counts =
    particlesMin === particles ? grouped(particles) : `${grouped(particlesMin)}–${grouped(particles)}`;
  const head = `Precision from ${counts} particles`;
  // Nodes marked Must meet change what "reached" means, so the wording has to know whether there
  // are any.
  const hasMustMeet = !!model.settings?.particle?.requiredNodes?.length;
  const reached = report && reachedPrecisionWords(report, dataSet.id, hasMustMeet);
  // Without a report, or when it has no words for this case, the text falls through to the
  // estimate below.
  if (reached) return `${head} · ${reached}${widestFigure(report, dataSet.id)}`;
  const centre = achieved.p90 ?? achieved.median;
  return centre === undefined
    ? head
    : `${head} · centre within about ±${sharePercent(centre)} for 9 in 10 nodes`;
}

/** The widest node, unless it reads as the precision of the case does. */
function widestFigure({ reached = [] }: PrecisionReport, caseId: string) {
  // A case that the report does not list gives an empty object, and so no addition to the
  // headline.
  const { worstNodeHalfWidth: widest, precision } = reached.find((entry) => entry.case === caseId) ?? {};
  if (widest === undefined) return '';
  // The comparison is made on the words and not on the numbers: two widths that differ slightly
  // but round to the same text would otherwise be printed twice in one headline.
  const words = percentWords(widest);
  return precision !== undefined && percentWords(precision) === words ? '' : ` · widest figure ${words}`;
}

/**
 * Each ending starts with its own separator, because it is put straight after the particle count.
 * The exact one ignores the tolerance.
 */
const SHARPENED_FIGURES: Record<SharpenedFigure['status'], (tolerance: string) => string> = {
  exact: () => ' · exact, no sampling error',
  ceiling: (tolerance) => ` · at the maximum you set; you asked for ±${tolerance}`,
  met: (tolerance) => ` · within the ±${tolerance} you asked for`,
};

/**
 * Tells of the one figure that was run to a precision of its own: which figure it is, its value
 * and width, and how the run ended.
 */
function SharpenedLine({ figure }: { figure: SharpenedFigure }) {
  const { network = '', node = '', statistic, percentile, state, value, halfWidth, particles } = figure;
  const { status, toleranceAbs = Number.NaN, attempts = [] } = figure;
  // The selector answers with a string, so the line is drawn again only when the name changes and
  // not at each change of the model. A node without a name shows its id.
  const name = useModelStore(({ model }) => nodeOf(networkById(model, network), node)?.name || node);
  // A percentile of 95 reads as "95th percentile", and a state named High as "P(High)".
  const what =
    statistic === 'mean' ? 'mean' : statistic === 'percentile' ? `${percentile}th percentile` : `P(${state})`;
  // Listed only when there were at least two attempts, as a single one would repeat the count and
  // width already given in the sentence.
  const climb = attempts.map((each) => `${grouped(each.particles)} → ${halfWidthText(each.halfWidth)}`);
  // The fallback keeps a status that is not in the table from being called as a function, which
  // would throw and take the whole detail down.
  const end = (SHARPENED_FIGURES[status] ?? SHARPENED_FIGURES.met)(figureValue(toleranceAbs));
  // A state that no particle hit has an estimate of 0 and no width, which is not the same as being
  // impossible. The line then gives an upper bound instead: with no hits, Wilson's bound shrinks
  // roughly in inverse proportion to the number of particles, so ten times as many particles give
  // a limit about ten times lower.
  const isUnreached = statistic === 'state' && value === 0 && halfWidth === undefined;
  return (
    <span>
      <b>Sharpened figure · {name}</b> {what}:{' '}
      {isUnreached ? (
        <>
          <b>≤ {formatProbabilityPercent(wilsonUpperBound(0, particles))}</b>
          {`, as none of ${grouped(particles)} particles reached it.`}
        </>
      ) : (
        <>
          <b>{figureValue(value)}</b>
          {` ${halfWidthText(halfWidth)} from ${grouped(particles)} particles${end}.`}
        </>
      )}
      {climb.length > 1 && !isUnreached && <MutedText>{` Attempts: ${climb.join(' · ')}.`}</MutedText>}
    </span>
  );
}

/**
 * With 3 offenders among 40 nodes the count reads "3 of 40, widest first". Nothing is sorted here
 * or in the table, so the analysis has to deliver the offenders in that order.
 */
function offendersTitle(analysis: PrecisionAnalysis) {
  const { offenders, nodesConsidered } = analysis;
  const count = offenders.length
    ? `${grouped(offenders.length)} of ${grouped(nodesConsidered)}, widest first`
    : 'none';
  return `Figures wider than ${widthAllowed(analysis)} (${count})`;
}

type OffendersProps = Pick<PrecisionCaseDetailProps, 'onMark'> & { offenders: PrecisionOffender[] };

/**
 * Draws the offenders in the order given, each with a choice of mark. The hint about must-meet
 * nodes depends on the settings and not on the list, so it also appears when no figure is too
 * wide.
 */
function Offenders({ offenders, onMark }: OffendersProps) {
  const styles = useStyles();
  const table = useTableStyles();
  // The choices in the table are controlled by these settings: a selection shows only after onMark
  // has changed the model, and a mark made elsewhere appears here too.
  const settings = useModelStore(({ model }) => model.settings?.particle);
  const required = settings?.requiredNodes?.length ?? 0;
  return (
    <>
      {required > 0 && (
        <span>
          {`${countOf(required, 'node')} marked must-meet: the next sign-off run continues until ${required === 1 ? 'it' : 'each'} is within the precision as well as 9 in 10 of every network's nodes.`}
        </span>
      )}
      {!offenders.length && <span>Every sampled node is within the precision.</span>}
      {offenders.length > 0 && (
        <>
          <MutedText>
            These are not errors: a wide band means the figure is still moving between runs at this particle
            count. Mark a node <b>Must meet</b> to have sign-off continue until it is within the precision on
            its own, or <b>Leave out</b> to take it out of the sign-off rule (it still calculates). A mark
            applies to every case.
          </MutedText>
          <div className={table.frame} style={{ maxHeight: 260 }}>
            <table className={mergeClasses(table.table, styles.table)}>
              <StickyHead>
                <th scope="col">Mark (model-wide)</th>
                <th scope="col">Network</th>
                <th scope="col">Node</th>
                <th scope="col" align="right">
                  mean
                </th>
                <th scope="col" align="right">
                  ± 90%
                </th>
                <th scope="col" align="right">
                  relative
                </th>
                <th scope="col">what makes it wide</th>
              </StickyHead>
              <tbody>
                {offenders.map((offender) => {
                  // The mean, the half-width and the relative width can each lack a finite value.
                  // The first two then show a dash, but the relative one says "not reached", since
                  // that is the column by which a figure is judged.
                  const { networkId: network, nodeId: node, mean, halfWidth, rel, why, whyTip } = offender;
                  // The key joins both ids, because the same node id may occur in more than one
                  // network.
                  return (
                    <tr key={`${network} ${node}`}>
                      <td>
                        <Select
                          size="small"
                          className={styles.mark}
                          aria-label={`Mark of ${offender.nodeName}`}
                          value={precisionMark(settings, { network, node })}
                          onChange={(_, { value }) => onMark({ network, node }, value as PrecisionMark)}
                        >
                          <option value="none">—</option>
                          <option value="must">Must meet</option>
                          <option value="ignore">Leave out</option>
                        </Select>
                      </td>
                      <NameCell name={offender.networkName} />
                      <NameCell name={offender.nodeName} />
                      <td align="right">{Number.isFinite(mean) ? figureValue(mean) : '—'}</td>
                      <td align="right">{Number.isFinite(halfWidth) ? `±${figureValue(halfWidth)}` : '—'}</td>
                      <td align="right">
                        <b>{Number.isFinite(rel) ? sharePercent(rel) : 'not reached'}</b>
                      </td>
                      <td className={styles.wide}>
                        <DelayedTooltip content={whyTip}>
                          <span>{why}</span>
                        </DelayedTooltip>
                      </td>
                    </tr>
                  );
                })}
              </tbody>
            </table>
          </div>
        </>
      )}
    </>
  );
}

/** A table's head that stays in sight while its rows scroll. */
function StickyHead({ children }: { children: ReactNode }) {
  // Sticks to the top of the nearest scrolling ancestor, so the table has to stand in a frame of
  // limited height. The stacking index keeps the rows from being painted over the head as they
  // pass beneath it.
  return (
    <thead style={{ position: 'sticky', top: 0, zIndex: 1 }}>
      <tr>{children}</tr>
    </thead>
  );
}

function NameCell({ name }: { name: string }) {
  // The width limit sits on an inner block because CSS leaves the effect of a maximum width on a
  // table cell undefined. The hook is called inside the markup but still runs at each render; a
  // return placed before it on some condition would break React's order of hooks.
  return (
    <td>
      <TruncationTooltip content={name}>
        <div className={useStyles().name}>{name}</div>
      </TruncationTooltip>
    </td>
  );
}

/**
 * Pairs of the words in the count column and their meaning. An empty meaning joins the entry to
 * the next one with a slash, so "Must-meet met" shares the explanation of "Must-meet short at the
 * maximum"; the order therefore matters. The column takes its words from other tables, so a change
 * of wording there has to be repeated here.
 */
const COUNT_WORDS = [
  ['as requested', 'stopped when 9 in 10 of its nodes were within the precision'],
  ['at the maximum you set', 'used every particle allowed'],
  ['at the attempt limit', "stopped after the engine's most attempts, below the maximum"],
  ['Must-meet met', ''],
  ['Must-meet short at the maximum', 'repeated the calculation for the nodes marked Must-meet'],
  ['exact', 'computed, not sampled'],
  ['as calculated', 'ran at the particle count with no precision asked for'],
  ['run at the maximum to serve the networks it feeds', ''],
] as const;

/**
 * Built once when the module loads, as it depends on neither the case nor the model. The last
 * entry ends the sentence with a full stop, whether it has a meaning or not.
 */
const COUNT_NOTE = (
  <>
    How each network's count was settled:{' '}
    {COUNT_WORDS.map(([words, meaning], i) => (
      <span key={words}>
        <b>{words}</b>
        {meaning && ` ${meaning}`}
        {i === COUNT_WORDS.length - 1 ? '. ' : meaning ? ' · ' : ' / '}
      </span>
    ))}
    The figures are the relative 90% half-width on the mean over the network's sampled nodes.
  </>
);

/**
 * Lists the networks with the widest figure first. The sort works on a copy because sorting
 * happens in place and the list belongs to the analysis. A network without a widest figure counts
 * as 0 and so sinks to the end.
 */
function NetworksTable({ networks, target }: { networks: NetworkPrecision[]; target: number }) {
  const styles = useStyles();
  const table = useTableStyles();
  const model = useModelStore((state) => state.model);
  // Only a missing share becomes a dash; a share of 0 is a real result and is shown as a number.
  const figure = (share: number | undefined) => (share === undefined ? '—' : sharePercent(share));
  return (
    <div className={table.frame} style={{ maxHeight: 220 }}>
      <table className={mergeClasses(table.table, styles.table)}>
        <StickyHead>
          <th scope="col">Network</th>
          <th scope="col" align="right">
            particles
          </th>
          <th scope="col">count</th>
          {['nodes', 'within', 'median', 'p90', 'widest'].map((head) => (
            <th key={head} scope="col" align="right">
              {head}
            </th>
          ))}
        </StickyHead>
        <tbody>
          {[...networks]
            .sort((a, b) => (b.worst ?? 0) - (a.worst ?? 0))
            .map((network) => {
              const { networkId, networkName, particles, nodes, within, median, p90, worst } = network;
              const { stopReason } = network;
              // A recorded stop reason takes precedence over the accuracy, being more specific;
              // the tooltip then gives the full sentence, and otherwise just repeats the words.
              const words = stopReason ? stopKindWords(stopReason) : countWords(network, target);
              // With 45 of 48 nodes within the precision the cell reads "45 (94%)", from 93.75
              // rounded. A network with no sampled nodes shows a dash, which also avoids dividing
              // by zero.
              return (
                <tr key={networkId}>
                  <NameCell name={networkName} />
                  <td align="right">{particles === undefined ? '—' : grouped(particles)}</td>
                  <td>
                    <AppTooltip
                      relationship="description"
                      content={stopReason ? networkStopText(model, stopReason) : words}
                    >
                      <span>{words}</span>
                    </AppTooltip>
                  </td>
                  <td align="right">{grouped(nodes)}</td>
                  <td align="right">
                    {nodes ? `${grouped(within)} (${Math.round((100 * within) / nodes)}%)` : '—'}
                  </td>
                  <td align="right">{figure(median)}</td>
                  <td align="right">{figure(p90)}</td>
                  <td align="right">
                    <b>{figure(worst)}</b>
                  </td>
                </tr>
              );
            })}
        </tbody>
      </table>
    </div>
  );
}

/** A network that reached the precision with the last particles allowed reached it. */
function countWords(
  { accuracy, relCi }: Pick<NetworkPrecision, 'accuracy' | 'relCi'>,
  target: number,
): string {
  // With a target of 0.05, a network that stopped at the ceiling with 0.048 reads as met, and one
  // with 0.07 keeps the words for the ceiling. A target of 0 means that there is no precision to
  // meet, so nothing is reworded.
  const isMet =
    accuracy === 'ceiling' && target > 0 && relCi !== undefined && relCi <= target + MET_TOLERANCE;
  // An accuracy that has no entry in the table is shown as it stands instead of being hidden.
  return NETWORK_PRECISION_WORDS[isMet ? 'met' : (accuracy ?? '')] ?? accuracy ?? '—';
}

/** What the run reached for networks over time. */
function DynamicNetworks({ caseId }: { caseId: string }) {
  const model = useModelStore((state) => state.model);
  const latest = useModelStore((state) => state.dbnResults);
  // Networks that were unrolled from another one are left out, even when they are of the dynamic
  // kind.
  const lines = model.networks
    .filter(({ kind, unrolledFrom }) => kind === 'dynamic' && !unrolledFrom)
    .flatMap(({ id, dbnResult, dbnCaseResults }) => {
      // The result stored for this very case comes first. The other two are not kept by case: the
      // store's latest results are looked up by the network's id, and the network's own result is
      // the last resort.
      const entry = entryOf(dbnCaseResults, caseId) ?? entryOf(latest, id) ?? dbnResult;
      // A network for which no line can be made is dropped, so the number in the title counts the
      // lines that are really shown.
      const line = dbnPrecisionLine(model, id, entry?.result);
      return line ? [{ id, line }] : [];
    });
  // Without any line the whole part is left out, so that no empty fold appears.
  if (!lines.length) return null;
  return (
    <FoldedPart title={`Dynamic networks (${lines.length})`}>
      {lines.map(({ id, line }) => (
        <span key={id}>{line}</span>
      ))}
    </FoldedPart>
  );
}
