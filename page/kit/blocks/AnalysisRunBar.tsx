import { Button, type ButtonProps, makeStyles, mergeClasses, Spinner } from '@fluentui/react-components';
import { ArrowClockwiseRegular, DismissRegular, PlayFilled } from '@fluentui/react-icons';
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { AppTooltip } from '../controls/Tooltips';
import { MutedText } from '../text/MutedText';

/** On a page whose result is still right while the particles behind it are gone. */
export const SAVED_RESULTS_NOTE =
  'showing saved results — recalculate the case to refresh or change the selection (particles aren’t saved with the model)';

function runButtonLabel({ hasResult, running }: { hasResult: boolean; running: boolean }): string {
  if (running) return 'Calculating…';
  return hasResult ? 'Recalculate' : 'Calculate';
}

const useStyles = makeStyles({
  bar: { display: 'flex', alignItems: 'center', justifyContent: 'flex-end', gap: '8px' },
  /** At the foot of a column. */
  foot: { flexWrap: 'wrap', marginTop: 'auto' },
  /** Whatever the button says, its neighbours stay where they are. */
  fixed: { minWidth: '112px' },
});

interface AnalysisRunBarProps {
  hasResult: boolean;
  running: boolean;
  onRun(): void;
  onCancel?(): void;
  /** The engine has been asked to stop. */
  cancelling?: boolean;
  disabled?: boolean;
  /** Why nothing can be run. */
  disabledReason?: string;
  /** Running is the next thing to do. */
  emphasis?: boolean;
  tip?: string;
  /** It stands in a line with other things; else the place tells. */
  inline?: boolean;
  /** The button that stops takes the place of the one that runs, so that nothing beside them moves. */
  inPlace?: boolean;
  size?: ButtonProps['size'];
}

/** The button that runs something on the engine, and the one that stops it. */
export function AnalysisRunBar({
  hasResult,
  running,
  onRun,
  onCancel,
  cancelling = false,
  disabled = false,
  disabledReason,
  emphasis = true,
  tip,
  inline = false,
  inPlace = false,
  size = 'small',
}: AnalysisRunBarProps) {
  const styles = useStyles();
  const bar = useRef<HTMLDivElement>(null);
  const [inRow, setInRow] = useState(false);
  useLayoutEffect(() => {
    const parent = bar.current?.parentElement;
    const { display, flexDirection } = parent ? getComputedStyle(parent) : { display: '', flexDirection: '' };
    setInRow(display.endsWith('flex') && flexDirection.startsWith('row'));
  });
  const run: BarButtonProps = {
    tip,
    appearance: emphasis ? 'primary' : 'secondary',
    icon: running ? <Spinner size="extra-tiny" /> : hasResult ? <ArrowClockwiseRegular /> : <PlayFilled />,
    disabledFocusable: running || disabled || !!disabledReason,
    onClick: onRun,
    children: runButtonLabel({ hasResult, running }),
  };
  const cancel: BarButtonProps | false | undefined = running &&
    !!onCancel && {
      tip: "Stop this calculation, the engine's work too",
      icon: cancelling || inPlace ? <Spinner size="extra-tiny" /> : <DismissRegular />,
      disabledFocusable: cancelling,
      // A double click on the button that runs does not stop what it began.
      onClick: ({ detail }) => detail < 2 && onCancel(),
      children: cancelling ? 'Cancelling…' : 'Cancel',
    };
  return (
    <div ref={bar} className={mergeClasses(styles.bar, !inline && !inRow && styles.foot)}>
      {disabledReason && !running && <MutedText>{disabledReason}</MutedText>}
      {inPlace ? (
        <BarButton {...(cancel || run)} size={size} className={styles.fixed} />
      ) : (
        <>
          <BarButton {...run} size={size} />
          {cancel && <BarButton {...cancel} size={size} />}
        </>
      )}
    </div>
  );
}

type BarButtonProps = Pick<
  ButtonProps,
  'appearance' | 'children' | 'className' | 'disabledFocusable' | 'icon' | 'size'
> & { tip?: string; onClick(event: MouseEvent): void };

function BarButton({ tip, ...button }: BarButtonProps) {
  return (
    <AppTooltip content={tip} relationship="description">
      <Button {...button} />
    </AppTooltip>
  );
}
