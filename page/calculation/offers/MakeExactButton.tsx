/*
 * A small button that starts a run up to the given particle maximum with the open exact routes,
 * showing the expected time when it is known. It is disabled during a calculation but keeps the
 * focus, so its tooltip can still be reached.
 */
import { Button } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { roughDuration } from '../precision/precisionWords';
import { useCalculationBusy } from '../run/useCalculationBusy';
import { useRunToPrecision } from './exactRouteOffers';

/**
 * Missing, NaN and infinite seconds all give the plain label. The price is in seconds, the
 * duration text takes milliseconds.
 */
function makeExactLabel(seconds?: number): string {
  return Number.isFinite(seconds) ? `Make exact (${roughDuration(1000 * seconds!)})` : 'Make exact';
}

/** Takes the exact routes that the last run left open. */
export function MakeExactButton({ seconds, maximum }: { seconds?: number; maximum: number }) {
  const calculating = useCalculationBusy();
  const run = useRunToPrecision();
  return (
    <AppTooltip
      relationship="description"
      content="Recalculates every case once with those exact routes taken. Your model's settings are not changed."
    >
      <Button
        size="small"
        disabledFocusable={calculating}
        onClick={(event) => {
          // Keeps the click from also setting off a handler on an element around the button.
          event.stopPropagation();
          run(maximum);
        }}
      >
        {makeExactLabel(seconds)}
      </Button>
    </AppTooltip>
  );
}
