import { useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { sameTable } from '../../model/dataTables/carriedEdits';
import type { DraftPlace } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { UNDO_LIMIT } from '../../model/store/storeModelHelpers';
import { redoNextStep, undoLastStep } from '../../model/views/historyKeys';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { useDraft } from '../../widgets/useDraft';

/** The edited copy of a table, and its undo steps. */
export interface TableEdits {
  /** Absent without edits. */
  edited?: DataTable;
  /** All that is `typed` is one step, until the field is left. */
  put(edited: DataTable | undefined, typed?: boolean): void;
  leaveField(): void;
  undo(): void;
  redo(): void;
}

/** Nothing when the changed table says the same. The table may have got another name since it was edited first. */
export function editOf(table: DataTable, changed: DataTable): DataTable | undefined {
  const { name, link } = table;
  const edit = changed.name === name ? changed : { ...changed, name, link };
  return sameTable(edit, table) ? undefined : edit;
}

/** Edits of the model's own tables are steps like all others. */
export function useModelEdits(place: DraftPlace): TableEdits {
  const [edited] = useDraft<DataTable>(place);
  const [opened] = useState(historyEnds);
  const { setDraft, endStep } = useModelStore.getState();
  // Behind a dialog nobody would see what was done before it opened go and come.
  const isHidden = (end: 'past' | 'future') => isWorkCovered() && historyEnds()[end] === opened[end];
  return {
    edited,
    put: (next, typed) => setDraft(place, next, typed),
    leaveField: endStep,
    undo: () => isHidden('past') || undoLastStep(),
    redo: () => isHidden('future') || redoNextStep(),
  };
}

function historyEnds() {
  const { past, future } = useModelStore.getState();
  return { past: past.at(-1), future: future.at(0) };
}

/** What is typed into a form is no part of the model, and goes with the form. So do its steps. */
export function useFormEdits(
  table: DataTable,
  edited: DataTable | undefined,
  onEdit: (edited: DataTable | undefined) => void = () => {},
): TableEdits {
  const [{ past, future, isTyping }, setSteps] = useState(NO_STEPS);
  const now = edited ?? table;
  return {
    edited,
    put(next, typed = false) {
      setSteps({
        past: typed && isTyping ? past : [...past, now].slice(-UNDO_LIMIT),
        future: [],
        isTyping: typed,
      });
      onEdit(next);
    },
    leaveField: () => setSteps((steps) => (steps.isTyping ? { ...steps, isTyping: false } : steps)),
    undo() {
      if (!past.length) return;
      setSteps({ past: past.slice(0, -1), future: [now, ...future], isTyping: false });
      onEdit(editOf(table, past.at(-1)!));
    },
    redo() {
      if (!future.length) return;
      setSteps({ past: [...past, now], future: future.slice(1), isTyping: false });
      onEdit(editOf(table, future[0]));
    },
  };
}

const NO_STEPS = { past: [] as DataTable[], future: [] as DataTable[], isTyping: false };
