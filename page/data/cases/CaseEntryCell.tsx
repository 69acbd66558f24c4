import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { CutRegular } from '@fluentui/react-icons';
import { type KeyboardEvent, memo, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import type { Case, Network, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { findingText, SOFT_OBSERVATION } from '../../../common/document/readFinding';
import { storedEntryNote } from '../../inspector/observations/commitObservation';
import { interventionText } from '../../inspector/observations/DoControls';
import { IgnoredMark } from '../../inspector/observations/IgnoredMark';
import { ObservationCell } from '../../inspector/observations/ObservationCell';
import { isSoftObservation } from '../../inspector/observations/rangeLikelihood';
import { findFindingEntry } from '../../model/cases/observationIndex';
import { useModelStore } from '../../model/store/modelStore';
import { lostEntriesNote, lostInterventionNote } from '../../rules/entries/lostEntries';
import { useNearby } from './useNearby';

const useStyles = makeStyles({
  face: {
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 9px',
    overflow: 'hidden',
    whiteSpace: 'nowrap',
    cursor: 'text',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  text: { overflow: 'hidden', textOverflow: 'ellipsis' },
  none: { color: 'var(--colorNeutralForegroundDisabled)' },
  closed: { color: 'var(--colorNeutralForeground3)', fontStyle: 'italic', cursor: 'default' },
  done: { color: 'var(--colorPaletteMarigoldForeground2)' },
  soft: { color: 'var(--colorNeutralForeground2)', fontStyle: 'italic' },
  editor: {
    position: 'relative',
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'center',
    minHeight: '100%',
    boxSizing: 'border-box',
    padding: '0 2px',
    background: 'inherit',
  },
  refused: { outline: '2px solid var(--colorStatusDangerBorder1)', outlineOffset: '-2px' },
});

interface CaseEntryCellProps {
  network: Network;
  node: Node;
  each: Case;
  /** Why the node takes no observations. */
  closed?: string;
  /** What the engine said against the observation. */
  refusal?: string;
}

/**
 * A node's observation in a case. Hundreds of cells are in view, so each is a plain text until the pointer or
 * the focus comes to it; then the editor takes its place.
 */
export const CaseEntryCell = memo(function CaseEntryCell(props: CaseEntryCellProps) {
  const { network, node, each, refusal } = props;
  const styles = useStyles();
  const { near, focused, handlers } = useNearby();
  const editor = useRef<HTMLDivElement>(null);
  /** The focus came to the text, and now belongs to the editor. */
  const enters = useRef(false);
  useLayoutEffect(() => {
    if (focused && enters.current) controlIn(editor.current)?.focus();
    enters.current = false;
  }, [focused]);

  return (
    <div
      ref={editor}
      className={mergeClasses(near ? styles.editor : undefined, refusal && styles.refused)}
      style={{ height: near ? undefined : '100%' }}
      {...(refusal && { role: 'group', title: refusal, 'aria-label': refusal })}
      {...handlers}
    >
      {near ? (
        <ObservationCell node={node} caseId={each.id} networkId={network.id} />
      ) : (
        <Face {...props} onFocus={() => (enters.current = true)} />
      )}
    </div>
  );
});

function controlIn(element: Element | null | undefined): HTMLElement | null | undefined {
  const find = (selector: string) => element?.querySelector<HTMLElement>(selector);
  return find('input, [role="combobox"]') ?? find('button, [tabindex="0"]');
}

/** Opens the editor of a cell by keyboard; a typed character goes into its field. */
export function editCell(cell: Element | null | undefined, event: KeyboardEvent) {
  // With the focus, the text gives its place to the editor. The next key may come at once.
  flushSync(() => controlIn(cell)?.focus());
  const control = controlIn(cell);
  if (!control) return;
  control.focus();
  if (!(control instanceof HTMLInputElement)) {
    flushSync(() => control.click());
    // The list takes the letter that opened it as the first of a state's name.
    if (event.key.trim().length === 1)
      control.dispatchEvent(new KeyboardEvent('keydown', { key: event.key, bubbles: true }));
    return;
  }
  control.select();
  if (event.key.length === 1) document.execCommand('insertText', false, event.key);
}

function Face({ network, node, each, closed, onFocus }: CaseEntryCellProps & { onFocus(): void }) {
  const styles = useStyles();
  const { text, look, ignored, number } = faceOf(network, node, each, closed);
  // Only such a cell is drawn again with each change of the model.
  const model = useModelStore((state) => (number ? state.model : null));
  const doubted = model && storedEntryNote(number, model, network, node, each.id);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: with the focus it becomes the editor
    <div
      tabIndex={closed ? undefined : 0}
      className={mergeClasses(styles.face, look && styles[look])}
      onFocus={onFocus}
    >
      {look === 'done' && <CutRegular fontSize={14} />}
      <span className={styles.text}>{text}</span>
      <IgnoredMark note={doubted ?? ignored ?? null} />
    </div>
  );
}

interface CellFace {
  text: string;
  look?: 'none' | 'closed' | 'done' | 'soft';
  /** What was observed of a node of numbers. */
  number?: ObservationEntry;
  /** Why the calculation ignores the observation. */
  ignored?: string | null;
}

function faceOf(network: Network, node: Node, each: Case, closed?: string): CellFace {
  if (closed) return { text: closed, look: 'closed' };
  const intervention = each.interventions?.find(
    (set) => set.node === node.id && (!set.network || set.network === network.id),
  );
  if (intervention)
    return {
      text: interventionText(node, intervention),
      look: 'done',
      ignored: lostInterventionNote(node, intervention),
    };
  const entries = findFindingEntry(each.observations, network.id, node.id)?.entries ?? [];
  const ignored = lostEntriesNote(node, entries);
  if (isSoftObservation(node, entries)) return { text: SOFT_OBSERVATION, look: 'soft', ignored };
  const text = findingText(entries);
  if (!text) return { text: '—', look: 'none' };
  return { text, ignored, ...(isContinuousNode(node) && { number: entries[0] }) };
}
