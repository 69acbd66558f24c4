/*
 * Shows a node's name and its ID as labelled text fields that hold typed text locally and write it
 * to the model store when the field is left. Both take their text from the same hook, which starts
 * it anew when another node shows or the history moves. The name is written first and then read
 * back from the store, whereas an identifier is checked on every render and written only when no
 * problem is found. The identifier logic is a hook of its own, so another field can use it with
 * its own check and commit.
 */
import { Input, type InputProps, makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, useId } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import {
  identifierLengthWarning,
  nameLengthWarning,
  spacesToUnderscores,
} from '../../../common/document/identifiers';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { useTypedText } from '../../kit/controls/useTypedText';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { nodeIdProblem } from '../../model/networks/nodeIdProblem';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { endNaming, nodeNameField } from './nodeNaming';

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'center', gap: '6px' },
  label: { flexShrink: 0, minWidth: '42px', color: 'var(--colorNeutralForeground2)' },
  field: { flex: 1, minWidth: 0 },
  mono: { '& input': { fontFamily: 'var(--fontFamilyMonospace)' } },
  note: {
    marginTop: '2px',
    paddingLeft: '48px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorStatusWarningForeground1)',
  },
  problem: { color: 'var(--colorStatusDangerForeground1)' },
});

interface LabelledRowProps {
  label: string;
  children: (id: string) => ReactNode;
  note?: string;
  problem?: string;
  after?: ReactNode;
}

/** A field beside its label, which lines up with those above and below; what is to be said stands under it. */
export function LabelledRow({ label, children, note, problem, after }: LabelledRowProps) {
  const styles = useStyles();
  const id = useId();
  // A problem hides the note, so one line at most stands under the field. An empty string counts
  // as no problem, which lets callers pass the result of their check as it is.
  const text = problem || note;
  return (
    <div>
      <div className={styles.row}>
        <label htmlFor={id} className={styles.label}>
          {label}
        </label>
        {children(id)}
        {after}
      </div>
      {text && (
        <div
          role={problem ? 'alert' : undefined}
          className={mergeClasses(styles.note, problem && styles.problem)}
        >
          {text}
        </div>
      )}
    </div>
  );
}

/** The typed text, which starts anew when another node shows, and after undo and redo. */
function useOwnText(stored: string, ownerId: string) {
  const historyTick = useModelStore((state) => state.historyTick);
  const modelId = useModelStore((state) => state.model.id);
  const networkId = useCurrentNetworkId();
  // A change in this list is what starts the text anew. Nodes are looked up within a network here,
  // so the owner's id needs the network and model ids beside it to tell one node from another.
  return useTypedText(stored, [modelId, networkId, ownerId, historyTick]);
}

export function NodeNameField({ node, after }: { node: Node; after?: ReactNode }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const [text, setText] = useOwnText(node.name, node.id);
  const restore = () => setText(node.name);
  const commit = () => {
    // Blank or unchanged text writes nothing. If only spaces were typed, the line that reads the
    // name back below puts the old one in the field again.
    if (text.trim() && text !== node.name) useModelStore.getState().renameNode(node.id, text, networkId);
    // What the model has now, also after a name that it trimmed or refused.
    const { model } = useModelStore.getState();
    // The node prop still has the name from before the rename, so the store is read again. The
    // prop serves only when the node can't be found there.
    setText(nodeOf(networkById(model, networkId), node.id)?.name ?? node.name);
  };
  return (
    <LabelledRow label="Name" note={nameLengthWarning(text)} after={after}>
      {(id) => (
        <Input
          id={id}
          size="small"
          className={styles.field}
          {...nodeNameField(node.id)}
          value={text}
          onChange={(_, data) => setText(data.value)}
          onBlur={commit}
          onKeyDown={(event) => {
            // The keys belong to the canvas again: N adds the next node.
            if (event.key === 'Enter') {
              endNaming();
              event.currentTarget.blur();
            }
            // Escape leaves the focus in the field. As the text then equals the stored name, a
            // later blur renames nothing.
            if (event.key === 'Escape') restore();
          }}
        />
      )}
    </LabelledRow>
  );
}

interface NodeIdFieldProps {
  node: Node;
  network: Network;
  disabled?: boolean;
}

export function NodeIdField({ node, network, disabled }: NodeIdFieldProps) {
  const { text, problem, input } = useIdentifierInput({
    stored: node.id,
    problemOf: (typed) => nodeIdProblem(network, node.id, typed),
    onCommit: (id) => useModelStore.getState().changeNodeId(node.id, id, network.id),
    keepsProblem: true,
  });
  return (
    <LabelledRow label="ID" problem={problem} note={identifierLengthWarning(text)}>
      {(id) => <Input id={id} {...input} disabled={disabled} />}
    </LabelledRow>
  );
}

interface IdentifierInput {
  stored: string;
  problemOf(text: string): string;
  onCommit(id: string): void;
  /** What can't be an identifier stays when the field is left, for the user to mend it. */
  keepsProblem?: boolean;
}

/** The typed identifier with what is wrong with it. It is committed when the field is left. */
export function useIdentifierInput({ stored, problemOf, onCommit, keepsProblem }: IdentifierInput) {
  const styles = useStyles();
  // The stored identifier is also the owner, so the text starts anew as soon as a different
  // identifier is stored.
  const [text, setText] = useOwnText(stored, stored);
  // The stored identifier isn't checked against itself, so an untouched field shows no problem.
  const problem = text === stored ? '' : problemOf(text);
  const restore = () => setText(stored);
  const commit = () => {
    const id = text.trim();
    // With "A" stored and "B" typed, a "B" without a problem is committed. With a problem, the
    // field goes back to "A", unless keepsProblem is set: then neither branch runs, and "B" stays
    // with its message while the model keeps "A".
    if (id === stored || (problem && !keepsProblem)) restore();
    else if (!problem) onCommit(id);
  };
  const input: InputProps = {
    size: 'small',
    className: mergeClasses(styles.field, styles.mono),
    spellCheck: false,
    autoCapitalize: 'off',
    autoCorrect: 'off',
    'aria-invalid': !!problem,
    value: text,
    onChange: (_, data) => setText(spacesToUnderscores(data.value)),
    onBlur: commit,
    onKeyDown(event) {
      commitOnEnter(event);
      if (event.key === 'Escape') restore();
    },
  };
  return { text, problem, input };
}
