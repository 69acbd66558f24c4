/*
 * Offers the exact routes that the last run left open, in one of two forms. A precision report
 * merged from all cases leads to the offer of that report; without one, the routing records are
 * asked, unless a precision run has already been made. Both forms read the model from the store,
 * and taking an offer starts a new calculation through the calculate command.
 */
import { makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { PrecisionReport } from '../../../common/document/resultTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { maxParticlesUsed, modelExactOffer, modelExactOfferText } from '../offers/exactRouteOffers';
import { MakeExactButton } from '../offers/MakeExactButton';
import { type NodeNameOf, offerLineText, takenRoutesText, wholeModelOffer } from '../offers/offerTexts';
import { OfferTakeButton } from '../offers/PrecisionOfferSections';
import {
  largestParticleCount,
  mergedPrecisionReport,
  type OfferChoice,
  runRequestForOffer,
} from '../offers/precisionOffers';
import { useCalculate } from '../run/calculateCommand';
import { useCalculationBusy } from '../run/useCalculationBusy';
import { precisionStaleNote } from './runSummary';

/**
 * The text asks for 200px and gives way below that, while the stale note takes the full width and
 * so pushes the rest onto the next row.
 */
const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px 8px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  text: { flex: '1 1 200px', minWidth: 0, color: 'var(--colorNeutralForeground2)' },
  stale: { flexBasis: '100%', color: 'var(--colorStatusWarningForeground1)' },
});

/** The next step towards better figures: the exact routes that the last run left open. */
export function PrecisionCard() {
  const model = useModelStore((state) => state.model);
  // Cases without a report drop out here. The merge is repeated only when the list of cases is
  // replaced, not at each change of the model.
  const report = useMemo(
    () => mergedPrecisionReport(model.dataSets.flatMap(({ precisionReport }) => precisionReport ?? [])),
    [model.dataSets],
  );
  if (report) return <ReportOffer report={report} />;
  // After a precision run that left no report the card stays empty, as the offer from the routing
  // records is meant for ordinary runs.
  return hasPrecisionRun(model) ? null : <RoutingOffer />;
}

/**
 * One network in one case is enough; a case without diagnostics counts as not run.
 */
function hasPrecisionRun({ dataSets }: Model) {
  return dataSets.some(({ diagnostics }) =>
    Object.values(diagnostics ?? {}).some(({ routing }) => routing?.precisionRun),
  );
}

/** After an ordinary calculation only the routing records tell what is open. */
function RoutingOffer() {
  const styles = useStyles();
  const offer = modelExactOffer(useModelStore((state) => state.model));
  if (!offer) return null;
  return (
    <div className={styles.card}>
      <span className={styles.text}>{modelExactOfferText(offer)}. The routes are in the Routing report.</span>
      <MakeExactButton seconds={offer.seconds} maximum={offer.maximum} />
    </div>
  );
}

function ReportOffer({ report }: { report: PrecisionReport }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const lastRun = useModelStore((state) => state.lastAccuracyRun);
  const lastRequest = useModelStore((state) => state.lastRunRequest);
  const failure = useModelStore((state) => state.lastRunFailure);
  const calculating = useCalculationBusy();
  const calculate = useCalculate();
  const stale = precisionStaleNote(lastRun?.at, failure);
  const offer = wholeModelOffer(report);
  const take = (choice: OfferChoice) => {
    // The new run builds on the last request, with 1000 particles where the model sets no count.
    const count = model.settings?.particle?.count ?? 1000;
    void calculate(runRequestForOffer(lastRequest, choice, count, maxParticlesUsed(model)));
  };
  const nothing =
    takenRoutesText(report, nodeNames(model)) ?? 'No exact route is offered: nothing more to take.';
  return (
    <div className={styles.card}>
      {stale && <span className={styles.stale}>{stale}</span>}
      {offer ? (
        <AppTooltip
          relationship="description"
          content={[offer.label, offer.footing].filter(Boolean).join('. ')}
        >
          <span className={styles.text}>{offerLineText(offer, largestParticleCount(model))}</span>
        </AppTooltip>
      ) : (
        <span className={styles.text}>{nothing}</span>
      )}
      <OfferTakeButton
        report={report}
        offerKey={offer?.key}
        label={offer?.take}
        onTake={take}
        busy={calculating}
        primary
      />
    </div>
  );
}

/** The name of a node, looked up in the network that the report names and then in the others. */
export function nodeNames({ networks }: Pick<Model, 'networks'>): NodeNameOf {
  return (nodeId, networkId) => {
    // The named network goes first because a node id can occur in several networks. The first node
    // found ends the search: if its name is blank, the id is shown, even when another network has
    // a name for that id.
    const own = networks.filter(({ id }) => id === networkId);
    for (const { nodes } of [...own, ...networks]) {
      const node = nodes.find(({ id }) => id === nodeId);
      if (node) return node.name?.trim() || nodeId;
    }
    return nodeId;
  };
}
