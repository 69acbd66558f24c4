/*
 * Draws two sections of a precision report: what each case reached, and what more precision would
 * cost. Both take the report, the `onTake` callback and the `busy` flag, and hand these three down
 * unchanged to the button that takes an offer. That button turns an offer's key into a choice and
 * gives it to the caller, so no run is started here. The wording and the rows come from the offer
 * helpers, while the counts of exact figures are read from the cases in the model.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { PrecisionReport } from '../../../common/document/resultTypes';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { TAKE_FOR_EVERY_CASE_TIP, TitleWithScope } from '../../kit/blocks/PrecisionBlocks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { exactWord } from '../../model/cases/figureExactness';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { exactFigureCounts, exactnessOfCase } from '../precision/runSummary';
import { exactRouteRows, type OfferRow, precisionBandRows, wholeModelOfferRow } from './offerRows';
import {
  caseSummaryRow,
  type NodeNameOf,
  offerLineText,
  reachedPrecisionWords,
  scopeLabel,
  takenRoutesText,
  wholeModelOffer,
} from './offerTexts';
import { largestParticleCount, type OfferChoice, offerToRunRequest } from './precisionOffers';

/**
 * `grid` goes together with `summary` or `costs`, which set the three column tracks. Each direct
 * child is a subgrid over all of them, so that the columns line up across rows; a row therefore
 * needs its cells in the order of the head.
 */
const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  title: { fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  grid: {
    display: 'grid',
    columnGap: '16px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    '& > *': { display: 'grid', gridTemplateColumns: 'subgrid', gridColumn: '1 / -1', padding: '6px 10px' },
    '& > * + *': { borderTop: '1px solid var(--colorNeutralStroke3)' },
  },
  summary: { gridTemplateColumns: 'minmax(72px, max-content) minmax(0, 1fr) minmax(0, 1.4fr)' },
  costs: { gridTemplateColumns: 'minmax(56px, max-content) minmax(0, 1fr) max-content' },
  head: { background: 'var(--colorNeutralBackground2)', color: 'var(--colorNeutralForeground2)' },
  row: { alignItems: 'center', '& > :last-child': { justifySelf: 'end' } },
  lines: { display: 'flex', flexDirection: 'column', minWidth: 0, overflowWrap: 'anywhere' },
  strong: { fontWeight: 600 },
  muted: { color: 'var(--colorNeutralForeground3)' },
  offer: { display: 'flex', alignItems: 'center', gap: '16px', '& > :first-child': { flex: 1 } },
});

/** A titled part of the report. `scope` says which cases it covers. */
export function ReportSection({
  title,
  scope,
  children,
}: {
  /**
   * Also the section's accessible name.
   */
  title: string;
  scope?: string;
  children: ReactNode;
}) {
  const styles = useStyles();
  return (
    <section className={styles.section} aria-label={title}>
      <div className={styles.title}>
        <TitleWithScope title={title} scope={scope} />
      </div>
      {children}
    </section>
  );
}

interface OfferProps {
  /** Of all cases together. */
  report: PrecisionReport;
  /**
   * Gets the run choice made from the offer; the caller decides how to run it.
   */
  onTake(choice: OfferChoice): void;
  /**
   * Disables the buttons but leaves them focusable, so their tooltips can still be read.
   */
  busy: boolean;
}

interface OfferTakeButtonProps extends OfferProps {
  /**
   * Optional, as is the label, so that a row can pass on what it has; with either one missing
   * there is no button.
   */
  offerKey?: string;
  label?: string;
  primary?: boolean;
}

/** Takes an offer of the report; not there for one that cannot be taken. */
export function OfferTakeButton({ report, offerKey, label, onTake, busy, primary }: OfferTakeButtonProps) {
  // The label is checked along with the key because a row without words for its button has nothing
  // to take. The lookup can also give null, for an offer that no run can be made from.
  const choice = offerKey && label ? offerToRunRequest(report, offerKey) : null;
  if (!choice) return null;
  return (
    <AppTooltip relationship="description" content={TAKE_FOR_EVERY_CASE_TIP}>
      <Button
        size="small"
        appearance={primary ? 'primary' : 'secondary'}
        disabledFocusable={busy}
        onClick={() => onTake(choice)}
      >
        {label}
      </Button>
    </AppTooltip>
  );
}

interface SummaryProps extends OfferProps {
  nameOf: NodeNameOf;
  /** Some nodes must meet the precision on their own. */
  mustMeet: boolean;
}

/** What each case reached, what was made exact for it, and the offer to make the rest exact. */
export function PrecisionSummarySection({ nameOf, mustMeet, ...offering }: SummaryProps) {
  const styles = useStyles();
  const { report } = offering;
  const model = useModelStore((state) => state.model);
  // The report lists the cases, the model supplies their figures. A case that the model does not
  // hold counts 0 of 0 and has no exactness, so its row falls back to the precision that the
  // report gives.
  const cases = (report.summary.cases ?? []).map(({ case: id = '' }) => {
    const shown = caseById(model, id);
    return {
      id,
      ...(shown ? exactFigureCounts(shown) : { exact: 0, total: 0 }),
      exactness: shown && exactnessOfCase(model, shown),
      word: exactWord(shown),
    };
  });
  // The offer for the whole model. Without it the button's block is left out, and without taken
  // routes as well a line says that there is nothing more to take.
  const offer = wholeModelOffer(report);
  const taken = takenRoutesText(report, nameOf);
  // An entry counts as an exact route unless it says `exact: false`; one without the flag counts
  // too. This chooses the closing sentence, which otherwise depends on whether some case has exact
  // figures although the engine listed no route.
  const hasBuilt = (report.taken ?? []).some(({ exact }) => exact !== false);
  return (
    <ReportSection title="Summary" scope={scopeLabel('summary', cases.length)}>
      <div className={mergeClasses(styles.grid, styles.summary)}>
        <div className={styles.head}>
          <span>Case</span>
          <span>Precision reached</span>
          <span>Exact, taken in the run</span>
        </div>
        {cases.map(({ id, exact, total, exactness, word }) => {
          // The routes taken for this case and those not made, as lines that also serve as React
          // keys.
          const lines = caseSummaryRow(report, id, nameOf);
          // Full exactness comes first, since a sampling error would mean nothing there. Next come
          // cases that are exact except for their dynamic networks. The rest show the precision
          // reached, or a dash when the report has none for the case.
          const reached =
            exactness === 'exact'
              ? `${word}, no sampling error`
              : exactness === 'but over time'
                ? `${word}, but for the dynamic networks`
                : (reachedPrecisionWords(report, id, mustMeet) ?? '—');
          return (
            <div key={id}>
              <span className={styles.strong}>{id}</span>
              <span>{reached}</span>
              <span className={styles.lines}>
                {exact > 0 && <span>{`${exact} of ${total} figures ${word}`}</span>}
                {lines.taken.map((line) => (
                  <span key={line}>{line}</span>
                ))}
                {!lines.taken.length && (
                  <MutedText>{exact > 0 ? 'no route listed by the engine' : 'none'}</MutedText>
                )}
                {lines.notMade.map((line) => (
                  <i key={line} className={styles.muted}>
                    {line}
                  </i>
                ))}
              </span>
            </div>
          );
        })}
      </div>
      {taken && <span>{taken}</span>}
      {offer && (
        <div className={styles.offer}>
          <span className={styles.lines}>
            <span className={styles.strong}>{offerLineText(offer, largestParticleCount(model))}</span>
            <MutedText>{offer.label}</MutedText>
            {offer.footing && <MutedText>{offer.footing}</MutedText>}
          </span>
          <OfferTakeButton {...offering} offerKey="all" label="Make exact" primary />
        </div>
      )}
      {!offer && !taken && <MutedText>No exact route is offered: nothing more to take.</MutedText>}
      <MutedText>
        {hasBuilt
          ? 'The exact routes listed were taken during the run, each against the sampling it replaced. The offers below were not taken.'
          : cases.some(({ exact }) => exact > 0)
            ? 'The engine listed no exact route as taken during this run; the exact figures above are read from the results.'
            : 'No exact route was taken during this run.'}
      </MutedText>
    </ReportSection>
  );
}

interface CostsProps extends OfferProps {
  nameOf: NodeNameOf;
  /** The precision that the run aimed at. */
  asked?: number;
}

/** What each further level of precision would cost. */
export function PrecisionCostsSection({ nameOf, asked, ...offering }: CostsProps) {
  const styles = useStyles();
  const { report } = offering;
  // Selects the number and not the model, so that edits which leave the largest count alone do not
  // render this section again.
  const particles = useModelStore(({ model }) => largestParticleCount(model));
  const cases = report.summary.cases?.length ?? 0;
  // Null when there is no offer for the whole model; otherwise it becomes the last row, below the
  // precision levels.
  const whole = wholeModelOfferRow(report, particles);
  // Single routes are folded away under the grid, and the fold is left out when there are none.
  const routes = exactRouteRows(report, nameOf);
  // With several cases the times shown are sums over them, which the introduction has to say; with
  // one case or none it speaks of the run.
  const each = cases > 1 ? 'every case together (their times added)' : 'the run';
  return (
    <ReportSection title="What more precision costs" scope={scopeLabel('conditions', cases)}>
      <MutedText>
        {`Each line for ${each}: what it gives, then what it costs and the sampling it saves (or what sampling alone would need, when that is quicker). A level already reached is shown as reached, never offered.`}
      </MutedText>
      <div className={mergeClasses(styles.grid, styles.costs)}>
        <div className={styles.head}>
          <span>Precision</span>
          <span>What it gives · what it costs</span>
          <span />
        </div>
        {[...precisionBandRows(report, asked), ...(whole ? [whole] : [])].map((row) => (
          <PrecisionCostRow key={row.level} row={row} {...offering} />
        ))}
      </div>
      {routes.length > 0 && (
        <FoldedPart title={`Exact routes (${routes.length})`}>
          <div className={mergeClasses(styles.grid, styles.costs)}>
            {routes.map((row) => (
              <PrecisionCostRow key={row.offerKey} row={row} {...offering} />
            ))}
          </div>
        </FoldedPart>
      )}
    </ReportSection>
  );
}

/**
 * One row for a level or a route. A level already reached gets a tick where the button would be,
 * so it cannot be taken again. A row with neither a tick nor something to take leaves its last
 * column empty.
 */
function PrecisionCostRow({ row, ...offering }: OfferProps & { row: OfferRow }) {
  const styles = useStyles();
  return (
    <div className={styles.row}>
      <span className={styles.strong}>{row.level}</span>
      <span className={styles.lines}>
        <span>{row.time}</span>
        {row.footing && <MutedText>{row.footing}</MutedText>}
      </span>
      {row.reached ? (
        <MutedText>✓ reached</MutedText>
      ) : (
        <OfferTakeButton {...offering} offerKey={row.offerKey} label={row.take} />
      )}
    </div>
  );
}
