/*
 * Draws a small button for one network in one case, coloured by calculation state and dotted when
 * the network has data there. The mark is a component of its own without behaviour, and the button
 * adds the tooltip, the spoken label and the click. A failure takes precedence over the
 * calculation state in both the mark and the text.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo } from 'react';
import type { Case, Network } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import {
  type NetworkCalcState,
  type NetworkCaseStatus,
  networkDataCount,
} from '../../rules/networks/networkStatus';

/**
 * The keys from failed to apart are looked up by the name of the look, so they must match its
 * values. The dot takes the text colour: white on the two filled looks, red on the others.
 */
const useStyles = makeStyles({
  cell: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '15px',
    height: '15px',
    boxSizing: 'border-box',
    padding: 0,
    border: '1px solid transparent',
    borderRadius: '3px',
    background: 'transparent',
    color: 'var(--colorStatusDangerForeground1)',
  },
  failed: { background: 'var(--colorStatusDangerBackground3)', color: '#fff' },
  calculated: { background: 'var(--colorStatusSuccessBackground3)', color: '#fff' },
  needs: { border: '2px solid var(--colorStatusDangerForeground1)' },
  empty: { border: '1px solid var(--colorNeutralStroke1)' },
  apart: { border: '1px dashed var(--colorNeutralStroke1)' },
  button: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '24px',
    height: '24px',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  dot: { width: '5px', height: '5px', borderRadius: '50%', background: 'currentColor' },
  active: { outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '1px' },
});

/**
 * Failure is not a calculation state of its own; the cell lays it over the state it was given.
 */
type CellLook = NetworkCaseStatus['calc'] | 'failed';

/** The mark alone, as the legend shows it. */
export function StatusMark(props: { look: CellLook; hasData?: boolean; active?: boolean }) {
  const { look, hasData, active } = props;
  const styles = useStyles();
  return (
    <span aria-hidden className={mergeClasses(styles.cell, styles[look], active && styles.active)}>
      {hasData && <span className={styles.dot} />}
    </span>
  );
}

interface CaseStatusCellProps {
  network: Network;
  each: Case;
  calc: NetworkCalcState;
  /** The active case of the active network. */
  active: boolean;
  failed: boolean;
  /** Why it failed. */
  reason?: string;
  /**
   * Gets the ids, so that a parent can pass one stable function to all cells. A new function on
   * each render would defeat the memo.
   */
  onClick(networkId: string, caseId: string): void;
}

/** How a network stands in a case. */
export const CaseStatusCell = memo(function CaseStatusCell(props: CaseStatusCellProps) {
  const { network, each, calc, active, failed, reason, onClick } = props;
  const styles = useStyles();
  const status = { calc, dataCount: networkDataCount(network, each) };
  // A reason goes on a second line, and without one no blank line is left. The same text is the
  // spoken label, since the mark is hidden from screen readers.
  const text = failed
    ? [`${each.id} — calculation failed`, reason].filter(Boolean).join('\n')
    : `${each.id} — ${statusText(status)}`;
  return (
    <DelayedTooltip content={<MultilineText text={text} />}>
      <button
        type="button"
        aria-label={text}
        className={styles.button}
        onClick={() => onClick(network.id, each.id)}
      >
        <StatusMark look={failed ? 'failed' : status.calc} hasData={status.dataCount > 0} active={active} />
      </button>
    </DelayedTooltip>
  );
});

const STATES = {
  calculated: 'calculated',
  needs: 'needs recalculation',
  empty: 'no nodes',
  apart: 'calculated in other cases only',
};

function statusText({ calc, dataCount }: NetworkCaseStatus) {
  // A count of zero adds nothing, so an empty network without data reads just “no nodes”.
  return STATES[calc] + (dataCount ? ` · ${counted(dataCount, 'node')} with data` : '');
}
