/*
 * Edits the intervals of a continuous node as one list of boundary texts, where neighbouring
 * boundaries enclose a bin. Typing changes only the local list; leaving a field, the buttons,
 * pasting and generating all lead to the same commit, which checks the whole list, turns it into
 * state labels and stores them. A list with a problem stays on screen with its message while the
 * node keeps its states. The chips below show the stored states, not the texts being edited.
 */
import { Button, Checkbox } from '@fluentui/react-components';
import { AddRegular, DismissRegular, SplitVerticalRegular } from '@fluentui/react-icons';
import { useRef } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { boundariesProblem, boundaryLabels, formatStateLabel } from '../../../common/document/stateIntervals';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { IconButton } from '../../kit/controls/IconButton';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { typeInNewField } from '../../kit/controls/typeInNewField';
import { useTypedText } from '../../kit/controls/useTypedText';
import { NODE_TYPES } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import {
  binCount,
  boundariesText,
  boundaryNumbers,
  type EditedBoundaries,
  equalBins,
  pastedBoundaries,
  storedBoundaries,
  withBinAdded,
  withBinSplit,
  withBoundaryPoint,
  withOpenFirst,
  withOpenLast,
} from './binBoundaries';
import { confirmStateRemoval } from './confirmStateRemoval';
import { AddPoint, GenerateIntervals, ListActions, useEndRow } from './IntervalEditorParts';
import { StatesBlock, useStateStyles } from './StatesBlock';

/** The states of a continuous node, edited as the boundaries between them. */
export function ContinuousBinsEditor({ node }: { node: Node }) {
  const styles = useStateStyles();
  const networkId = useCurrentNetworkId();
  const { states = [] } = node.configuration;
  // There is one boundary more than there are states: state i lies between boundaries i and i + 1.
  // The removal of points relies on this.
  const stored = storedBoundaries(states);
  const [boundaries, setBoundaries] = useTypedText(stored);
  const [problem, setProblem] = useTypedText('', stored);
  // Kept apart from the problem text, because a failed paste or point also sets a problem but
  // leaves the list as it was, and the chips may then stay.
  const [listFits, setListFits] = useTypedText(true, stored);
  // This is -1 for an empty list, which is why the title holds the number of bins at 0 or more.
  const last = boundaries.length - 1;

  /** Another list that could not be stored yet stays one while its fields are put right. */
  const isOtherList = useRef(false);
  // Shows the list first and judges it afterwards, so that a refused one can be corrected in
  // place. Pass typedOver only when the text of existing fields was edited; whatever adds, removes
  // or replaces boundaries leaves it false.
  const commit = (next: string[], typedOver = false) => {
    // Once set, the flag outlives failed commits. If a pasted list is refused and the user then
    // corrects one field, that commit comes with typedOver true, yet the list is still stored as
    // another one.
    isOtherList.current ||= !typedOver;
    setBoundaries(next);
    const numbers = boundaryNumbers(next);
    const found = boundariesProblem(numbers, false);
    setProblem(found);
    setListFits(!found);
    if (found) return;
    const isTypedOver = !isOtherList.current;
    // Reset only after the list has passed the check, and before the early return below, so that
    // the next edit of a field starts afresh.
    isOtherList.current = false;
    // The labels are built from the numbers, not from the typed texts, so different spellings of a
    // number lead to the same state.
    const labels = boundaryLabels(numbers, false);
    // "0.0 - 1.0" and "0 - 1" are the same state: a field that was only passed changes nothing.
    if (states.length && storedBoundaries(labels).join('\n') === stored.join('\n')) return;
    // The option tells the store whether these are the former bins with boundaries typed over or a
    // different list of bins.
    useModelStore.getState().setNodeStates(node.id, labels, networkId, { typedOver: isTypedOver });
  };
  /** Answers whether there was something to go on with. */
  const commitEdited = (edited: EditedBoundaries) => {
    // An edit that can't be made reports its problem and leaves the boundaries alone. The answer
    // covers only this step: a list that could be built may still be refused by the commit.
    if (edited.problem === undefined) commit(edited.boundaries);
    else setProblem(edited.problem);
    return edited.problem === undefined;
  };
  // Taking out a boundary merges the bins on both sides: 0, 1, 2 without position 1 becomes 0, 2.
  // Nothing changes until the user has confirmed the loss of states.
  const remove = async (position: number) => {
    if (await confirmStateRemoval(node, networkId, 'bins')) commit(boundaries.toSpliced(position, 1));
  };
  const withEndRow = useEndRow();
  const list = useRef<HTMLDivElement>(null);
  // The helper is given the list before the commit, while the row for the new boundary isn't drawn
  // yet.
  const add = () => {
    typeInNewField(list.current);
    commit(withBinAdded(boundaries));
  };

  return (
    <StatesBlock
      title={`Intervals · ${Math.max(0, last)} bins`}
      actions={
        <ListActions
          what="boundaries"
          resetTip="Clear all and reset to the default bins"
          text={() => boundariesText(boundaries)}
          onPaste={(text) => commitEdited(pastedBoundaries(text))}
          onReset={() => commit(storedBoundaries(NODE_TYPES.ContinuousInterval.defaultStates()))}
        />
      }
    >
      <div className={styles.line}>
        <Checkbox
          label="−∞ start"
          checked={boundaries[0] === '-Infinity'}
          onChange={(_, { checked }) =>
            commit(withEndRow(boundaries, withOpenFirst(boundaries, checked === true), 0))
          }
        />
        <Checkbox
          label="+∞ end"
          checked={boundaries[last] === 'Infinity'}
          onChange={(_, { checked }) =>
            commit(withEndRow(boundaries, withOpenLast(boundaries, checked === true), -1))
          }
        />
      </div>
      <div ref={list} className={styles.rows}>
        {boundaries.map((text, i) => {
          // Matches both "Infinity" and "-Infinity". Such an end is shown as a symbol in a
          // disabled field, while the list keeps the word that the checkboxes compare with; it is
          // opened or closed only through them.
          const infinite = text.endsWith('Infinity');
          return (
            <div key={i} className={styles.row}>
              <span className={styles.position} aria-hidden>
                {i === 0 ? '⌜' : i === last ? '⌞' : '·'}
              </span>
              <NumberTextInput
                className={styles.field}
                aria-label={`Boundary ${i + 1}`}
                disabled={infinite}
                value={infinite ? text.replace('-', '−').replace('Infinity', '∞') : text}
                onText={(typed) => setBoundaries(boundaries.with(i, typed))}
                onBlur={() => commit(boundaries, true)}
                onKeyDown={commitOnEnter}
              />
              <IconButton
                tip="Insert a bin below (split this bin)"
                icon={<SplitVerticalRegular />}
                disabled={i === last}
                onClick={() => commit(withBinSplit(boundaries, i))}
              />
              <IconButton
                tip="Remove boundary (merge bins)"
                icon={<DismissRegular />}
                disabled={i === 0 || i === last}
                onClick={() => remove(i)}
              />
            </div>
          );
        })}
      </div>
      <div className={styles.line}>
        <Button size="small" icon={<AddRegular />} onClick={add}>
          Add bin
        </Button>
      </div>
      {listFits && <BinChips states={states} onRemovePoint={remove} />}
      <AddPoint
        ariaLabel="point value"
        placeholder="e.g. 2.5"
        onAdd={(text) => commitEdited(withBoundaryPoint(boundaries, text))}
      />
      <GenerateIntervals
        count="4"
        endNames={['lower bound', 'upper bound']}
        note={(count) =>
          `Replaces the boundaries above with ${Math.max(1, binCount(count) || 1)} equal-width bins. ` +
          'Tick the ∞ boxes after to make the ends open.'
        }
        onGenerate={(...boxes) => commitEdited(equalBins(...boxes))}
      />
      {problem && (
        <div role="alert" className={styles.problem}>
          {problem}
        </div>
      )}
    </StatesBlock>
  );
}

interface BinChipsProps {
  states: string[];
  /** Gets the position of the second of the point's two boundaries. */
  onRemovePoint(boundary: number): void;
}

/**
 * Draws the stored states as chips and lets single points be removed. It is shown only while the
 * boundary list fits, as a chip's position is used as a position in that list.
 */
function BinChips({ states, onRemovePoint }: BinChipsProps) {
  const styles = useStateStyles();
  return (
    <TitledBlock title={`States · ${states.length}`}>
      <div className={styles.line}>
        {states.map((label, i) => {
          const shown = formatStateLabel(label, false);
          // A label without a separator between two ends is a single point, which takes up two
          // equal boundaries in the list.
          const isPoint = !shown.includes(' - ');
          // For boundaries 0, 1, 1, 2 the point is state 1 and its boundaries are at 1 and 2.
          // Passing i + 1 removes the one at 2, which leaves 0, 1, 2 and so both bins without the
          // point.
          return (
            <span key={label} className={styles.chip}>
              {isPoint ? `• ${shown}` : shown}
              {isPoint && (
                <IconButton
                  tip="Remove point"
                  icon={<DismissRegular fontSize={12} />}
                  style={{ minWidth: 18, width: 18, height: 18, padding: 0 }}
                  onClick={() => onRemovePoint(i + 1)}
                />
              )}
            </span>
          );
        })}
      </div>
    </TitledBlock>
  );
}
