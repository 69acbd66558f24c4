import { Button, Checkbox, Input } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { useRef, useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { IconButton } from '../../kit/controls/IconButton';
import { NODE_TYPES } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { confirmStateRemoval } from './confirmStateRemoval';
import { AddPoint, GenerateIntervals, ListActions } from './IntervalEditorParts';
import {
  type EditedRows,
  equalIntegerStates,
  integerStateLabels,
  integerStatesText,
  isOpenAtEnd,
  isOpenAtStart,
  pastedIntegerStates,
  shownIntegerStates,
  withOpenEnd,
  withOpenStart,
  withPointAdded,
  withStateAdded,
} from './integerStateList';
import { StatesBlock, useStateStyles } from './StatesBlock';

/** The states of an integer node: whole numbers and ranges of them, one after the other. */
export function IntegerStatesEditor({ node }: { node: Node }) {
  const styles = useStateStyles();
  const networkId = useCurrentNetworkId();
  const [rows, setRows] = useState(() => shownIntegerStates(node.configuration.states));
  const [problem, setProblem] = useState('');
  /** A click right after a field has lost the focus must see what that committed. */
  const latest = useRef(rows);

  const edit = (next: string[]) => {
    latest.current = next;
    setRows(next);
  };
  const commit = (next: string[]) => {
    edit(next);
    const checked = integerStateLabels(next);
    setProblem('problem' in checked ? checked.problem : '');
    if (!('labels' in checked)) return;
    // "0" and "0 - 0" are the same state: a field that was only passed changes nothing.
    const stored = shownIntegerStates(node.configuration.states).join('\n');
    if (shownIntegerStates(checked.labels).join('\n') === stored) return;
    useModelStore.getState().setNodeStates(node.id, checked.labels, networkId);
  };
  /** Answers whether there was something to go on with. */
  const commitEdited = (edited: EditedRows) => {
    if (edited.problem === undefined) commit(edited.rows);
    else setProblem(edited.problem);
    return edited.problem === undefined;
  };
  const remove = async (position: number) => {
    if (await confirmStateRemoval(node, networkId, 'state')) commit(latest.current.toSpliced(position, 1));
  };

  return (
    <StatesBlock
      title={`States (integer) · ${rows.length}`}
      actions={
        <ListActions
          what="states"
          resetTip="Clear all and reset to the default states"
          text={() => integerStatesText(latest.current)}
          onPaste={(text) => {
            const pasted = pastedIntegerStates(text);
            if (pasted.length) commit(pasted);
          }}
          onReset={() => commit(shownIntegerStates(NODE_TYPES.IntegerInterval.defaultStates()))}
        />
      }
    >
      <div className={styles.line}>
        <Checkbox
          label="−∞ start"
          checked={isOpenAtStart(rows)}
          onChange={(_, { checked }) => commit(withOpenStart(latest.current, checked === true))}
        />
        <Checkbox
          label="+∞ end"
          checked={isOpenAtEnd(rows)}
          onChange={(_, { checked }) => commit(withOpenEnd(latest.current, checked === true))}
        />
      </div>
      <div className={styles.rows}>
        {rows.map((text, i) => (
          <div key={i} className={styles.row}>
            <span className={styles.position}>{i}</span>
            <Input
              size="small"
              className={styles.field}
              aria-label={`State ${i}`}
              placeholder="e.g. 3  or  5 - 9"
              value={text}
              onChange={(_, { value }) => edit(latest.current.with(i, value))}
              onBlur={() => commit(latest.current)}
              onKeyDown={commitOnEnter}
            />
            <IconButton
              tip="Remove state"
              icon={<DismissRegular />}
              disabled={rows.length <= 1}
              onClick={() => remove(i)}
            />
          </div>
        ))}
      </div>
      <div className={styles.line}>
        <Button size="small" icon={<AddRegular />} onClick={() => commit(withStateAdded(latest.current))}>
          Add state
        </Button>
      </div>
      <AddPoint
        ariaLabel="integer point value"
        placeholder="e.g. 2"
        needsText
        onAdd={(text) => commitEdited(withPointAdded(latest.current, text))}
      />
      <GenerateIntervals
        count="5"
        endNames={['from', 'to']}
        note={() =>
          'Replaces the states with equal integer intervals (e.g. 0 - 9, 10 - 19). ' +
          'Edit any row to a single point or a different range.'
        }
        onGenerate={(...boxes) => commitEdited(equalIntegerStates(...boxes))}
      />
      {problem ? (
        <div role="alert" className={styles.problem}>
          {problem}
        </div>
      ) : (
        <div className={styles.note}>Enter a whole number, or a range like “5 - 9”.</div>
      )}
    </StatesBlock>
  );
}
