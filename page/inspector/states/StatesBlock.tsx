/*
 * Gives the state editors their common look and frame, and the check that a list of labels must
 * pass before it is stored. stateNamesProblem only returns a message; the calling editor decides
 * to show it and to hold the list back.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { NodeType } from '../../../common/document/documentTypes';
import { noNumberText, typedNumber } from '../../kit/text/typedNumber';
import { stateKey } from '../../model/document/stateNames';

/**
 * The minWidth of 0 on fields lets them shrink below their natural width, so that a row with
 * several buttons still fits a narrow panel.
 */
export const useStateStyles = makeStyles({
  block: { display: 'flex', flexDirection: 'column', gap: '8px' },
  head: { display: 'flex', alignItems: 'center', gap: '2px', minHeight: '24px' },
  title: { flex: 1, minWidth: 0, fontWeight: 600 },
  rows: { display: 'flex', flexDirection: 'column', gap: '4px' },
  row: { display: 'flex', alignItems: 'center', gap: '4px' },
  position: {
    flexShrink: 0,
    minWidth: '18px',
    textAlign: 'right',
    fontSize: '11px',
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground3)',
  },
  field: { flex: 1, minWidth: 0, '& input': { minWidth: 0 } },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  /** Words and fields that stay on one line. */
  phrase: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  short: { width: '72px', minWidth: 0, '& input': { minWidth: 0 } },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  warning: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorStatusWarningForeground1)' },
  problem: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorStatusDangerForeground1)' },
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '2px',
    padding: '0 6px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    lineHeight: '20px',
    fontVariantNumeric: 'tabular-nums',
  },
});

/** Why a list of labels can't be stored, or "". */
export function stateNamesProblem(labels: readonly string[], type: NodeType): string {
  // Labels are compared by their stateKey for this node type and not by their raw text; labels
  // with one key collapse into one entry.
  const names = new Set(labels.map((label) => stateKey(label, type)));
  const word = type === 'DiscreteReal' ? 'value' : 'name';
  // False for other types. An empty label found here is falsy, so it is not reported as a misfit
  // but left to the next check.
  const misfit = type === 'DiscreteReal' && labels.find((label) => typedNumber(label) === undefined);
  if (misfit) return `Not stored yet: ${noNumberText(misfit).title}.`;
  // Tested before duplicates, so two labels with an empty key are reported as missing and not as
  // equal.
  if (names.has('')) return `Not stored yet: a state has no ${word}.`;
  // Three labels with only two different keys mean that two of them clash.
  return names.size < labels.length ? `Not stored yet: two states have the same ${word}.` : '';
}

interface StatesBlockProps {
  /** None where the section around it has the title already. */
  title?: string;
  /**
   * Shown at the right of the title, which takes up the remaining width.
   */
  actions?: ReactNode;
  children: ReactNode;
}

/** A list of states to edit, under its name. */
export function StatesBlock({ title, actions, children }: StatesBlockProps) {
  // The head is left out when there is neither title nor actions. With actions alone the empty
  // title is still rendered and keeps them at the right.
  const styles = useStateStyles();
  return (
    <div className={styles.block}>
      {(title || actions) && (
        <div className={styles.head}>
          <span className={styles.title}>{title}</span>
          {actions}
        </div>
      )}
      {children}
    </div>
  );
}
