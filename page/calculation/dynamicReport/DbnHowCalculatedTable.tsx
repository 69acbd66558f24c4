/*
 * Shows how a dynamic network was calculated, from a headline down to the precision of each node.
 * `dbnHowCalculated` derives the texts and nodes from the props on each render, and the component
 * arranges them. Its only state is the list of nodes whose steps are unfolded. Observed nodes are
 * counted below the table instead of being listed, but the copied text still has them.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Fragment, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { counted } from '../../../common/text/countTexts';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { textButton } from '../../kit/blocks/textButton';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { tsvCell } from '../../kit/text/clipboardText';
import { isPartlyExact } from '../../model/dynamic/dbnResult';
import { dbnHowCalculated, type HowKind, howKind, howText } from './dynamicResultReport';
import { StepPrecisionStrip } from './StepPrecisionStrip';

const useStyles = makeStyles({
  report: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    fontSize: '12px',
    lineHeight: '16px',
    overflowWrap: 'break-word',
  },
  headline: { fontWeight: 600 },
  reason: { color: 'var(--colorStatusWarningForeground1)' },
  caption: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', fontWeight: 600 },
  wrapping: { '& tbody td': { padding: '4px 8px' } },
  muted: { color: 'var(--colorNeutralForeground3)' },
  every: {
    ...textButton,
    marginLeft: '6px',
    whiteSpace: 'nowrap',
  },
});

/**
 * Typed as a full record, so a new `HowKind` without a colour does not compile.
 */
const KIND_COLORS: Record<HowKind, string> = {
  exact: 'var(--colorStatusSuccessForeground1)',
  'exact given': 'var(--colorPaletteMarigoldForeground2)',
  sampled: 'var(--colorNeutralForeground2)',
  input: 'var(--colorNeutralForeground3)',
  observed: 'var(--colorNeutralForeground3)',
};

interface DbnHowCalculatedTableProps {
  network: Network;
  result: DbnResult;
  model: Model;
}

/** Tells how a dynamic network was calculated, and how precise each of its nodes is. */
export function DbnHowCalculatedTable({ network, result, model }: DbnHowCalculatedTableProps) {
  const styles = useStyles();
  const tables = useTableStyles();
  // Ids of the unfolded nodes; several can be open at once.
  const [opened, setOpened] = useState<readonly string[]>([]);
  const { headline, reason, facts, method, sampling, nodes, writtenOut } = dbnHowCalculated(
    network,
    result,
    model,
  );
  // Compares the whole phrase, so it must stay identical to the one that `dbnHowCalculated` gives;
  // otherwise observed nodes would appear in the table.
  const listed = nodes.filter(({ how }) => how !== 'observed (from the time table)');
  // Missing parts are dropped before joining, so no stray ". " is left. With both missing the text
  // is empty and the folded part is not drawn.
  const put = [method, sampling].filter(Boolean).join('. ');
  // Built when the copy button calls it. It goes through `nodes`, not `listed`, and gives the
  // engine's phrase and its kind in separate columns. Each cell passes through `tsvCell` before
  // the tabs are added, and a missing error becomes an empty cell, so the columns stay aligned.
  const copied = () =>
    [
      ['Node', 'How', 'Exact or sampled', 'Precision'],
      ...nodes.map(({ name, how, error = '' }) => [name, how, howKind(how), error]),
    ]
      .map((cells) => cells.map(tsvCell).join('\t'))
      .join('\n');
  // Lengths are compared explicitly in the conditions below, because React would print a bare 0.
  // With 12 nodes of which 9 are listed, the closing line counts 3 observed ones.
  return (
    <div className={styles.report}>
      <div className={styles.headline}>{headline}</div>
      {reason && (
        <div className={styles.reason}>
          {isPartlyExact(result) ? 'Why it is not all exact' : 'Why no exact class took it'}: {reason}
        </div>
      )}
      {result.warnings?.map((warning) => (
        <div key={warning} className={styles.reason}>
          {warning}
        </div>
      ))}
      {facts.length > 0 && (
        <table className={tables.table} aria-label="How it was calculated">
          <tbody>
            {facts.map(({ label, value }) => (
              <tr key={label}>
                <td className={styles.muted}>{label}</td>
                <td>{value}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {put && <FoldedPart title="How the engine put it">{put}</FoldedPart>}
      <div className={styles.caption}>
        Each node
        <CopyTsvButton tsv={copied} what="the nodes" />
      </div>
      <table className={mergeClasses(tables.table, styles.wrapping)} aria-label="Each node">
        <thead>
          <tr>
            <th>Node</th>
            <th>How</th>
            <th>Precision</th>
          </tr>
        </thead>
        <tbody>
          {listed.map(({ id, name, how, error, noError, steps }) => {
            const isOpen = opened.includes(id);
            // Makes a new array each time, since React skips the update when state is set to the
            // same, mutated array.
            const toggle = () => setOpened(isOpen ? opened.filter((each) => each !== id) : [...opened, id]);
            // A node can take two sibling rows, so the key sits on the `Fragment` around them. The
            // second row spans all three columns and must follow their number. It needs `steps` as
            // well as `isOpen`, so an id left in `opened` draws nothing once its node has no
            // steps.
            return (
              <Fragment key={id}>
                <tr>
                  <td>{name}</td>
                  <td style={{ color: KIND_COLORS[howKind(how)] }}>{howText(how, result)}</td>
                  <td className={noError && styles.muted}>
                    {error}
                    {steps && (
                      <button
                        type="button"
                        className={styles.every}
                        aria-expanded={isOpen}
                        aria-label={`${isOpen ? 'Hide' : 'Show'} every step of ${name}`}
                        onClick={toggle}
                      >
                        {isOpen ? '▾' : '▸'} every step
                      </button>
                    )}
                  </td>
                </tr>
                {isOpen && steps && (
                  <tr>
                    <td colSpan={3}>
                      <StepPrecisionStrip name={name} steps={steps} />
                    </td>
                  </tr>
                )}
              </Fragment>
            );
          })}
        </tbody>
      </table>
      {listed.length < nodes.length && (
        <div className={styles.muted}>
          {counted(nodes.length - listed.length, 'observed node')} not listed
        </div>
      )}
      {writtenOut && <div>{writtenOut}.</div>}
    </div>
  );
}
