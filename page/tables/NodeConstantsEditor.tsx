/*
 * Lets the user add, rename, change and remove the constants of a node. The rows on screen are a
 * draft that may hold empty names or unreadable numbers, while the store receives only the
 * constants that can be written. Typing changes the draft; leaving a field or removing a row
 * commits all rows at once. When the constants change in the store, the draft is brought in line
 * without losing rows that are still unfinished.
 */
import { Button, Input, mergeClasses } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { useRef, useState } from 'react';
import type { Node } from '../../common/document/documentTypes';
import { nodeParents } from '../../common/document/parentCombinations';
import { isOutsideProbabilityRange } from '../kit/blocks/PropertyRow';
import { commitOnEnter } from '../kit/controls/commitOnEnter';
import { IconButton } from '../kit/controls/IconButton';
import { typeInNewField } from '../kit/controls/typeInNewField';
import { noNumberText } from '../kit/text/typedNumber';
import { networkById } from '../model/document/modelLookUps';
import { useModelStore } from '../model/store/modelStore';
import { useCurrentNetworkId } from '../widgets/NetworkContext';
import { ConstantOverridesEditor } from './ConstantOverridesEditor';
import {
  type ConstantRow,
  constantNameProblem,
  constantRows,
  constantValue,
  followedRows,
  probabilityConstants,
  writtenConstants,
} from './constantRows';
import { useFormStyles } from './forms/useFormStyles';

/** The constants that a node's expression and table refer to by name. */
export function NodeConstantsEditor({ node }: { node: Node }) {
  const networkId = useCurrentNetworkId();
  const historyTick = useModelStore((state) => state.historyTick);
  // Another key mounts the rows afresh and drops whatever was still being typed. So a draft never
  // carries over to another node or network, nor past a change of `historyTick`.
  return <Constants key={`${networkId} ${node.id} ${historyTick}`} node={node} networkId={networkId} />;
}

function Constants({ node, networkId }: { node: Node; networkId: string }) {
  const styles = useFormStyles();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  const { variables } = node.configuration;
  // The rows are built from the store once, at mounting; later changes arrive through the
  // comparison below.
  const [rows, setRows] = useState(() => constantRows(variables));
  const [shown, setShown] = useState(variables);
  // Setting state while rendering makes React render again before anything is drawn, so outdated
  // rows don't flash up. `shown` must be set as well, or the condition would hold for ever.
  if (shown !== variables) {
    setShown(variables);
    setRows(followedRows(rows, variables));
  }
  const parentIds = nodeParents(network, node).map(({ id }) => id);
  const asProbabilities = probabilityConstants(network, node);

  const commit = (next: ConstantRow[]) => {
    // One entry for each row, in the same order, and undefined where there is nothing to store. A
    // new row named like a parent gives undefined: it stays on screen but is left out of the
    // store.
    const written = writtenConstants(next, parentIds);
    const constants = written.filter((constant) => constant !== undefined);
    // Each row remembers what was written for it, so that the change coming back from the store is
    // recognised as its own and doesn't replace the text.
    setRows(next.map((row, i) => ({ ...row, stored: written[i] })));
    useModelStore.getState().setNodeVariables(node.id, constants, networkId);
  };
  const form = useRef<HTMLDivElement>(null);
  const add = () => {
    typeInNewField(form.current);
    // The row exists only in the draft until a commit finds a usable name. Its value "0" is
    // already a valid number.
    setRows([...rows, { name: '', value: '0' }]);
  };
  return (
    <div ref={form} className={styles.form}>
      {rows.map((row, i) => {
        const problem = constantNameProblem(rows, i, parentIds);
        const value = constantValue(row);
        // A problem with the name goes first, so one row never shows both messages. The name is
        // trimmed because it is stored without outer spaces.
        const isWrong =
          !problem &&
          value !== undefined &&
          asProbabilities.includes(row.name.trim()) &&
          isOutsideProbabilityRange(value);
        const change = (changes: Partial<ConstantRow>) => setRows(rows.with(i, { ...row, ...changes }));
        // Leaving any field commits the whole draft, not just its own row, since the store takes
        // the constants as one list.
        const field = { size: 'small', onBlur: () => commit(rows), onKeyDown: commitOnEnter } as const;
        // Rows are keyed by position: names change while they are typed and may be empty or
        // double, and a key made from them would remount the field at each letter.
        return (
          <div key={i}>
            <div className={styles.line} style={{ flexWrap: 'nowrap' }}>
              <Input
                {...field}
                className={styles.field}
                style={{ flex: 1 }}
                input={{ style: { fontFamily: 'var(--fontFamilyMonospace)' } }}
                placeholder="name"
                aria-label="Name of the constant"
                spellCheck={false}
                value={row.name}
                onChange={(_, data) => change({ name: data.value })}
              />
              <Input
                {...field}
                inputMode="decimal"
                className={mergeClasses(styles.field, isWrong && styles.invalid)}
                style={{ width: 96 }}
                placeholder="value"
                aria-label="Value of the constant"
                aria-invalid={value === undefined || isWrong}
                value={row.value}
                onChange={(_, data) => change({ value: data.value })}
              />
              <IconButton
                tip="Remove constant"
                icon={<DismissRegular />}
                onClick={() => commit(rows.toSpliced(i, 1))}
              />
            </div>
            {(problem || value === undefined || isWrong) && (
              <div className={styles.problem}>
                {problem || (value === undefined && missingValue(row))}
                {isWrong && 'Used as a probability in the NPT — must be between 0 and 1.'}
              </div>
            )}
          </div>
        );
      })}
      <Button size="small" appearance="subtle" icon={<AddRegular />} className={styles.start} onClick={add}>
        Add constant
      </Button>
      {rows.length === 0 && (
        <div className={styles.note}>
          Constants are reusable values you can reference by name in this node’s expression.
        </div>
      )}
      <ConstantOverridesEditor node={node} />
    </div>
  );
}

/**
 * For a row whose value can't be read. With 2 stored and the field blank it gives "Value required.
 * Until then it stays 2."; a new row has nothing stored and gets the first sentence only.
 */
function missingValue({ value, stored }: ConstantRow) {
  const problem = value.trim() ? `${noNumberText(value).title}.` : 'Value required.';
  return stored ? `${problem} Until then it stays ${stored.value}.` : problem;
}
