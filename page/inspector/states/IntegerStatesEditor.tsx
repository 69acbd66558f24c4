/*
 * Edits an integer node's states as rows of text and stores them only when the whole list holds
 * together. Typing changes just the local rows; leaving a field, adding, removing, pasting,
 * resetting, generating or ticking an "∞" box hands a complete next list to commit. That shows the
 * list, has integerStateLabels check it, and then either sets the problem text or writes the
 * labels to the model store. The helpers from integerStateList return new arrays and never change
 * the one they are given, so the rows of the current render stay intact until setRows replaces
 * them.
 */
import { Button, Checkbox, Input } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { useRef } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { IconButton } from '../../kit/controls/IconButton';
import { typeInNewField } from '../../kit/controls/typeInNewField';
import { useTypedText } from '../../kit/controls/useTypedText';
import { NODE_TYPES } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { confirmStateRemoval } from './confirmStateRemoval';
import { AddPoint, GenerateIntervals, ListActions, useEndRow } from './IntervalEditorParts';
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
  const { states = [] } = node.configuration;
  // A node without states is shown as the single row "0" although nothing is stored for it. That
  // is why commit also looks at states.length: accepting this "0" must still write it.
  const stored = shownIntegerStates(states);
  const [rows, setRows] = useTypedText(stored);
  const [problem, setProblem] = useTypedText('', stored);

  /** Another list that could not be stored yet stays one while its fields are put right. */
  const isOtherList = useRef(false);
  // Callers pass the complete next list, not a change to it. Only a field that loses focus passes
  // typedOver as true.
  const commit = (next: string[], typedOver = false) => {
    // Once set, this holds over later blurs until a list is stored. Removing the middle of "0",
    // "1", "2" leaves "0", "2", which has a gap and is refused; typing "1" over the "2" then
    // succeeds, but is still stored with typedOver false, since a row went missing on the way.
    isOtherList.current ||= !typedOver;
    // The rows are set before the check, so that a refused list stays on screen to be mended.
    setRows(next);
    const checked = integerStateLabels(next);
    setProblem('problem' in checked ? checked.problem : '');
    if (!('labels' in checked)) return;
    // Read before the next line clears the flag for the following edit.
    const isTypedOver = !isOtherList.current;
    isOtherList.current = false;
    // "0" and "0 - 0" are the same state: a field that was only passed changes nothing.
    if (states.length && shownIntegerStates(checked.labels).join('\n') === stored.join('\n')) return;
    useModelStore.getState().setNodeStates(node.id, checked.labels, networkId, { typedOver: isTypedOver });
  };
  /** Answers whether there was something to go on with. */
  const commitEdited = (edited: EditedRows) => {
    if (edited.problem === undefined) commit(edited.rows);
    else setProblem(edited.problem);
    // True means that the rows could be made. They have still gone through commit's own check,
    // which may have refused to store them.
    return edited.problem === undefined;
  };
  // Nothing changes if the question is declined. Taking out a row between two others usually
  // leaves a gap, so the neighbours have to be retyped before the list is stored.
  const remove = async (position: number) => {
    if (await confirmStateRemoval(node, networkId, 'state')) commit(rows.toSpliced(position, 1));
  };
  const withEndRow = useEndRow();
  const list = useRef<HTMLDivElement>(null);
  const add = () => {
    // Called before commit, while the list element still holds only the old rows.
    typeInNewField(list.current);
    commit(withStateAdded(rows));
  };

  return (
    <StatesBlock
      title={`States (integer) · ${rows.length}`}
      actions={
        <ListActions
          what="states"
          resetTip="Clear all and reset to the default states"
          text={() => integerStatesText(rows)}
          onPaste={(text) => {
            const pasted = pastedIntegerStates(text);
            // Text with nothing but blank lines gives no rows and is ignored; an empty list would
            // leave isOpenAtStart and isOpenAtEnd without a row to read.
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
          onChange={(_, { checked }) => commit(withEndRow(rows, withOpenStart(rows, checked === true), 0))}
        />
        <Checkbox
          label="+∞ end"
          checked={isOpenAtEnd(rows)}
          onChange={(_, { checked }) => commit(withEndRow(rows, withOpenEnd(rows, checked === true), -1))}
        />
      </div>
      <div ref={list} className={styles.rows}>
        {rows.map((text, i) => (
          <div key={i} className={styles.row}>
            <span className={styles.position}>{i}</span>
            <Input
              size="small"
              className={styles.field}
              aria-label={`State ${i}`}
              placeholder="e.g. 3  or  5 - 9"
              value={text}
              onChange={(_, { value }) => setRows(rows.with(i, value))}
              onBlur={() => commit(rows, true)}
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
        <Button size="small" icon={<AddRegular />} onClick={add}>
          Add state
        </Button>
      </div>
      <AddPoint
        ariaLabel="integer point value"
        placeholder="e.g. 2"
        needsText
        onAdd={(text) => commitEdited(withPointAdded(rows, text))}
      />
      <GenerateIntervals
        count="5"
        endNames={['from', 'to']}
        note={() =>
          'Replaces the states with equal integer intervals (e.g. 0 - 9, 10 - 19), the last of which ends one below “to”. ' +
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
