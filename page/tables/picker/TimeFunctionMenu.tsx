/*
 * Shows a button whose popover explains time in dynamic networks and lists two kinds of insertion.
 * The first are the fixed time functions, handed to the caller as function rows; the second are
 * the node's parents at the steps their links read, handed over as text. Both go through the same
 * wrapper, which closes the popover before it calls the caller's callback.
 */
import { Popover, PopoverSurface, PopoverTrigger, useArrowNavigationGroup } from '@fluentui/react-components';
import { ClockRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { MathFunction } from '../../../common/functions/mathFunctions';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { laggedParentText } from '../../model/dynamic/lagRules';
import { lagWords, type ReadLags, TIME_FUNCTIONS } from '../functions/timeFunctions';
import { FunctionListHeading, FunctionListRow } from './FunctionListRow';
import { useFunctionListStyles } from './useFunctionListStyles';

const TIP =
  "Time: read earlier steps, the step's time and the gap since the step before (dynamic networks only)";

interface TimeFunctionMenuProps {
  /**
   * Pairs a parent's id with the lags at which it is read; a lag of 0 is the present step.
   */
  lags: ReadLags;
  /**
   * Gives the name shown in the help line; the inserted text is built from the id instead.
   */
  nameOf(parentId: string): string;
  onFunction(row: MathFunction): void;
  /** A parent as the expression reads it. */
  onText(text: string): void;
  iconOnly?: boolean;
}

/** Offers what an expression of a dynamic network may read of time and of earlier steps. */
export function TimeFunctionMenu({
  lags,
  nameOf,
  onFunction,
  onText,
  iconOnly = false,
}: TimeFunctionMenuProps) {
  const styles = useFunctionListStyles();
  const arrows = useArrowNavigationGroup({ axis: 'vertical' });
  const [open, setOpen] = useState(false);
  // One row per parent and lag: a parent read at lags 0 and 1 gives two rows, and one with no lags
  // gives none.
  const reads = [...lags].flatMap(([id, read]) => read.map((lag) => ({ id, lag })));
  // Wraps a callback so that it closes the popover first; it is generic because one callback takes
  // a function row and the other a string. The comma in the type parameter keeps TSX from reading
  // it as a tag.
  const closing =
    <Value,>(insert: (value: Value) => void) =>
    (value: Value) => {
      setOpen(false);
      insert(value);
    };
  const pickFunction = closing(onFunction);
  const pickText = closing(onText);
  return (
    <Popover
      open={open}
      onOpenChange={(_, data) => setOpen(data.open)}
      positioning="below-start"
      surfaceMotion={fadeMotion}
    >
      <PopoverTrigger disableButtonEnhancement>
        <IconButton icon={<ClockRegular />} tip={TIP} name="Insert a time function">
          {iconOnly ? undefined : 'Time'}
        </IconButton>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface} style={{ width: 360 }} aria-label="Insert a time function">
        <div className={styles.nothing}>
          A dynamic network repeats one step over the rows of its time table. An expression reads a parent at
          this step by its id, and at an earlier step through <b>Previous</b>; the link from that parent must
          read that step (its badge, e.g. <i>t, t−1</i>, ticked in the link's menu). Only dynamic networks
          have these.
        </div>
        <div className={styles.list} style={{ maxHeight: 360 }} {...arrows}>
          <FunctionListHeading>Time functions</FunctionListHeading>
          {TIME_FUNCTIONS.map((row) => (
            <FunctionListRow
              key={row.sig}
              text={row.sig}
              help={row.summary}
              onClick={() => pickFunction(row)}
            />
          ))}
          {reads.length > 0 && (
            <FunctionListHeading>This node's parents, as its links read them</FunctionListHeading>
          )}
          {reads.map(({ id, lag }) => {
            // The same text is the row's label, its React key and what gets inserted, so it has to
            // differ for each pair of parent and lag.
            const text = laggedParentText(id, lag);
            // At lag 0 the name alone is enough; other lags add the words for the step.
            const help = lag === 0 ? `${nameOf(id)}.` : `${nameOf(id)} at ${lagWords(lag)}.`;
            return <FunctionListRow key={text} text={text} help={help} onClick={() => pickText(text)} />;
          })}
        </div>
      </PopoverSurface>
    </Popover>
  );
}
