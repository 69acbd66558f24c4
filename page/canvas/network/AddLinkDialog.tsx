/*
 * Lets the user pick a parent and a child from the nodes of the active network and link them. The
 * chosen parent decides which children are listed, and canLink decides whether the pair may be
 * linked, so the button and the status line follow one check. The chosen ids live in the dialog,
 * while a picker keeps only the text that is being typed. The store is changed on confirmation
 * alone, and the dialog then closes.
 */
import { Button, Combobox, Field, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { NodeStackLabel } from '../../kit/blocks/NodeStackLabel';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  pickers: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '10px' },
  picker: { minWidth: 0, '& input': { width: '100%', minWidth: 0 } },
  status: { minHeight: '18px', fontSize: '12px', lineHeight: '18px' },
  valid: { color: 'var(--colorStatusSuccessForeground1)' },
  invalid: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * One shared array, so that the selector below returns the same reference each time there is no
 * network. A fresh [] in its place would look like a changed state to the store hook and cause
 * needless or even endless renders.
 */
const NO_NODES: Node[] = [];

/** Adds a link between two nodes that are chosen by name. */
export function AddLinkDialog({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const nodes = useModelStore(
    ({ model, activeNetworkId }) => networkById(model, activeNetworkId)?.nodes ?? NO_NODES,
  );
  const { canLink, addLink } = useModelStore.getState();
  /** Last the parent itself, where it may read its own earlier value. */
  const childrenFor = (parentId: string) => [
    ...nodes.filter(({ id, configuration }) => id !== parentId && !configuration.input),
    ...nodes.filter(({ id }) => id === parentId && canLink(id, id)),
  ];
  // Prefers the first listed child that can be linked: if canLink refuses A → B but accepts A → C,
  // parent A gets C. If it accepts none, the first listed child is taken all the same and the
  // button stays disabled. An empty list gives an empty id, which counts as not chosen.
  const suitedChild = (parentId: string) => {
    const children = childrenFor(parentId);
    return (children.find(({ id }) => canLink(parentId, id)) ?? children[0])?.id ?? '';
  };
  const [parent, setParent] = useState(nodes[0]?.id ?? '');
  // The function runs on the first render only. Later changes of the parent reach the child
  // through chooseParent.
  const [child, setChild] = useState(() => suitedChild(parent));
  const chooseParent = (id: string) => {
    setParent(id);
    // The child is replaced only if it has just become the parent. Another child stays, even where
    // the new pair can't be linked, and the status line then says so.
    if (id === child) setChild(suitedChild(id));
  };
  // An empty name falls back to the id as well, which ?? would not do.
  const nameOf = (nodeId: string) => nodes.find(({ id }) => id === nodeId)?.name || nodeId;
  const isChosen = !!parent && !!child;
  const isValid = isChosen && canLink(parent, child);
  return (
    <ModalFrame
      title="Add link between nodes"
      withCross
      width={380}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            appearance="primary"
            disabled={!isValid}
            onClick={() => {
              addLink(parent, child);
              onClose();
            }}
          >
            Add link
          </Button>
        </>
      }
    >
      <div className={styles.pickers}>
        <NodePicker label="Parent node" nodes={nodes} chosen={parent} onChoose={chooseParent} />
        <NodePicker label="Child node" nodes={childrenFor(parent)} chosen={child} onChoose={setChild} />
      </div>
      <div className={styles.status} role="status">
        {isValid && (
          <span className={styles.valid}>
            ✓ {nameOf(parent)} → {nameOf(child)}
          </span>
        )}
        {!isChosen && 'Choose a parent and a child node.'}
        {isChosen && !isValid && (
          <span className={styles.invalid}>That link already exists, or would create a cycle.</span>
        )}
      </div>
    </ModalFrame>
  );
}

interface NodePickerProps {
  label: string;
  nodes: Node[];
  chosen: string;
  onChoose(id: string): void;
}

/** A list that can be searched by typing a part of a name or id. */
function NodePicker({ label, nodes, chosen, onChoose }: NodePickerProps) {
  const styles = useStyles();
  // null means that nobody is typing, and the field shows the chosen node. An empty string means
  // that the user has emptied the field: it stays empty, and all nodes are listed.
  const [typed, setTyped] = useState<string | null>(null);
  const sought = typed?.toLowerCase() ?? '';
  // The line break keeps a typed text from matching across the end of the name and the start of
  // the id: name "ab" with id "cd" is not found by "bc".
  const found = nodes.filter(({ name, id }) => `${name}\n${id}`.toLowerCase().includes(sought));
  const current = nodes.find(({ id }) => id === chosen);
  return (
    <Field label={label} className={styles.picker}>
      <Combobox
        size="small"
        style={{ minWidth: 0 }}
        value={typed ?? (current?.name || chosen)}
        selectedOptions={[chosen]}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={() => setTyped(null)}
        onOptionSelect={(_, { optionValue }) => {
          // While the user types something else the kit chooses none.
          if (!optionValue) return;
          // Ends the search, so that the field shows the name of the chosen node again and not the
          // typed text.
          setTyped(null);
          onChoose(optionValue);
        }}
      >
        {found.map(({ id, name }) => (
          <Option key={id} value={id} text={name || id}>
            <NodeStackLabel name={name || id} id={id} stack />
          </Option>
        ))}
      </Combobox>
    </Field>
  );
}
