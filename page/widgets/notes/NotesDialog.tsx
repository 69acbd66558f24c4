/*
 * Shows a dialog with one text field for the notes of whatever `notesTarget` in the store points
 * at. The target is resolved against the current model into a title, the stored text and a `save`
 * function, so the dialog itself need not know which kind it edits. `useWrittenText` stands
 * between the field and `save`: it supplies the text, takes the typing, and is told when the field
 * loses focus. Outside build mode the field is read-only.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { NoteRegular } from '@fluentui/react-icons';
import { useEffect, useRef } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import type { NotesTarget } from '../../model/store/storeRecords';
import { useWrittenText } from './useWrittenText';

const useStyles = makeStyles({
  field: {
    boxSizing: 'border-box',
    width: '100%',
    minHeight: '150px',
    maxHeight: '360px',
    padding: '8px 10px',
    resize: 'vertical',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    ':focus-visible': { outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '-1px' },
  },
});

/** Plain notes on the model, a network or a node. */
export function NotesDialog() {
  const target = useModelStore((state) => state.notesTarget);
  const model = useModelStore((state) => state.model);
  // Looked up again whenever the model or the target changes, so deleting the node or network
  // makes the dialog disappear by itself.
  const notes = target && notesOf(model, target);
  // As a string the owner compares by content: a new target object with the same ids does not
  // count as other notes and does not move the focus.
  return notes && <OpenNotes {...notes} owner={JSON.stringify(target)} />;
}

/**
 * `stored` is the text as the model has it, empty when there is none. `shown` is given for
 * networks and nodes only, where `meaningfulName` weighs the description against the name.
 */
interface Notes {
  title: string;
  subtitle?: string;
  stored: string;
  shown?: string;
  save(text: string): void;
}

/** Nothing once the network or node has gone. */
function notesOf(model: Model, target: NotesTarget): Notes | null {
  // Read without subscribing, as only the actions are needed here; the data come in through
  // `model`.
  const { setModelSettings, setNetworkNotes, setNodeNotes } = useModelStore.getState();
  if (target.kind === 'model')
    return {
      title: 'Model notes',
      stored: model.settings?.notes ?? '',
      save: (notes) => setModelSettings({ notes }),
    };
  // Comes before the split into network and node, because a node is looked up within its network.
  const network = networkById(model, target.networkId);
  if (!network) return null;
  if (target.kind === 'network')
    return {
      title: 'Network notes',
      subtitle: network.name,
      stored: network.description ?? '',
      shown: meaningfulName(network.description, network.name),
      // Holds on to the id and not to the target in the store, so a late call still writes to the
      // network these notes belong to.
      save: (text) => setNetworkNotes(network.id, text),
    };
  const node = nodeOf(network, target.nodeId);
  if (!node) return null;
  return {
    title: 'Node notes',
    subtitle: `${node.name} · ${network.name}`,
    stored: node.description ?? '',
    shown: meaningfulName(node.description, node.name),
    // Needs both ids, as `setNodeNotes` finds the node by way of its network.
    save: (text) => setNodeNotes(network.id, node.id, text),
  };
}

/**
 * What is left in `notes`, including `owner`, goes to `useWrittenText` as one object.
 */
function OpenNotes({ title, subtitle, ...notes }: Notes & { owner: string }) {
  const styles = useStyles();
  // The selector gives a boolean, so a change of mode redraws the dialog only if it changes
  // whether one may edit.
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  const { text, setText, end } = useWrittenText(notes);
  const field = useRef<HTMLTextAreaElement>(null);
  const { owner } = notes;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it may turn to other notes while it is open
  useEffect(() => field.current?.focus(), [owner]);
  // The cross and the button both come through here.
  const close = () => useModelStore.getState().closeNotes();
  return (
    <ModalFrame
      title={title}
      icon={<NoteRegular />}
      besideWork
      withCross
      onClose={close}
      actions={
        <Button appearance="primary" onClick={close}>
          {builds ? 'Done' : 'Close'}
        </Button>
      }
    >
      {subtitle && <MutedText>{subtitle}</MutedText>}
      <textarea
        ref={field}
        spellCheck
        aria-label={title}
        className={styles.field}
        placeholder={builds ? 'Description, assumptions, provenance…' : 'No notes.'}
        readOnly={!builds}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onBlur={end}
      />
      {!builds && <MutedText>Read-only in run mode — switch to build mode to edit.</MutedText>}
    </ModalFrame>
  );
}
