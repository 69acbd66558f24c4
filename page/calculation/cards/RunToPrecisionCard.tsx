/*
 * Offers a run of the whole model to a wanted precision, and the report of the last such run. The
 * card works out the offer and the exactness for the active case and hands them to the buttons,
 * which the network card also uses, with an offer and a preset of its own. Nothing is calculated
 * here: the clicks call store actions that open the dialog or the report.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { type PrecisionOffer, precisionRequestWords } from '../../engine/figures/precisionLadder';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { lastAccuracyRun } from '../precision/runSummary';
import type { PrecisionPreset } from '../precision/runToPrecisionForm';
import { caseAllExact, runToPrecisionOffer } from '../run/calcButtonState';
import { useCalculationBusy } from '../run/useCalculationBusy';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
});

/** Runs the model to a precision, from where the active case stands. */
export function RunToPrecisionCard() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const caseId = useModelStore((state) => state.activeCaseId);
  const calculating = useCalculationBusy();
  const offer = runToPrecisionOffer(model, caseId, calculating);
  // Holds the tooltip's wording when the whole case is exact and is falsy otherwise. The text
  // built from it is chosen only in the exact case, so a falsy value does not reach the screen.
  const allExact = caseAllExact(model, caseId);
  return (
    <div className={styles.row}>
      <PrecisionRunButtons
        offer={offer}
        allExact={!!allExact}
        exactTip={`Nothing to run: every figure in this case is ${allExact}.`}
        tip={`Run the whole model with more particles until a precision rule is met: the whole model (${precisionRequestWords(offer)}) or one figure you name (also on the Calculate menu).`}
      />
    </div>
  );
}

interface PrecisionRunButtonsProps {
  offer: PrecisionOffer;
  allExact: boolean;
  exactTip: string;
  tip: string;
  /** What the dialog opens with. */
  preset?: PrecisionPreset;
}

/** The precision asked for, the button that runs to it, and the one for the report of the last such run. */
export function PrecisionRunButtons({ offer, allExact, exactTip, tip, preset }: PrecisionRunButtonsProps) {
  // Read here as well as in the callers, so the run button is held back during a calculation
  // whichever card shows it.
  const calculating = useCalculationBusy();
  // The selector returns a boolean, so a store change re-renders the buttons for this only when a
  // report appears or goes. The stored run is renamed because the imported function has the same
  // name.
  const hasRun = useModelStore(({ model, lastAccuracyRun: stored }) => !!lastAccuracyRun(model, stored));
  const { setSharpenOpen, setAccuracyRunOpen } = useModelStore.getState();
  return (
    <>
      <AppTooltip
        relationship="description"
        content="Sign-off precision and maximum particles, both set in Run to precision"
      >
        <span>
          <MutedText>{precisionRequestWords(offer)}</MutedText>
        </span>
      </AppTooltip>
      <AppTooltip relationship="description" content={allExact ? exactTip : tip}>
        <Button
          size="small"
          disabledFocusable={calculating || allExact}
          onClick={() => setSharpenOpen(true, preset && { ...preset })}
        >
          Run to precision
        </Button>
      </AppTooltip>
      {hasRun && (
        <AppTooltip relationship="description" content="Open the precision report of the last run">
          <Button size="small" onClick={() => setAccuracyRunOpen(true)}>
            Precision report
          </Button>
        </AppTooltip>
      )}
    </>
  );
}
