/*
 * Builds the row of buttons for a library item. Data sets and models have separate builders that
 * return a list of actions, to which Edit and Remove are added when the caller passes handlers for
 * them. The component then renders the list in order, so the order in the array is the order on
 * screen. The work itself is done by the imported functions that each action's `run` calls.
 */
import { Button, type ButtonProps, makeStyles } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import type { LibraryIndexEntry } from './libraryItem';
import {
  addLibraryDataSet,
  libraryModelFileKeys,
  libraryModelLabel,
  openLibraryItemModel,
  saveLibraryCsv,
  startAnalysisFromLibrary,
  suggestedAnalyses,
} from './openLibraryItem';

/**
 * Keeps the suggestions from crowding out the other actions; the first ones in the suggested order
 * are kept.
 */
const MOST_SUGGESTED = 4;

const useStyles = makeStyles({
  actions: { display: 'flex', flexWrap: 'wrap', gap: '8px' },
});

interface LibraryItemActionsProps {
  entry: LibraryIndexEntry;
  onEdit?(): void;
  onDelete?(): void;
}

/**
 * `label` is also the React key of the button, so it has to be unique among one item's actions.
 * The result of `run` is ignored, which lets it be asynchronous or not.
 */
interface Action {
  label: string;
  tip: string;
  look?: ButtonProps['appearance'];
  run(): unknown;
}

/** What can be done with an item. */
export function LibraryItemActions({ entry, onEdit, onDelete }: LibraryItemActionsProps) {
  const styles = useStyles();
  const atStart = useModelStore((state) => state.showWelcome);
  // Both builders return a new array on each call, so the pushes below don't pile up from one
  // render to the next.
  const actions = entry.shelf === 'dataSet' ? dataSetActions(entry, atStart) : modelActions(entry);
  if (onEdit)
    actions.push({ label: 'Edit', tip: 'Change the title, description, pictures or model', run: onEdit });
  if (onDelete)
    actions.push({
      label: 'Remove',
      tip: 'Remove this item and its files from My Library',
      run: onDelete,
    });
  return (
    <div className={styles.actions}>
      {actions.map(({ label, tip, look, run }) => (
        <AppTooltip key={label} content={tip} relationship="description">
          <Button appearance={look} onClick={run}>
            {label}
          </Button>
        </AppTooltip>
      ))}
    </div>
  );
}

function modelActions(entry: LibraryIndexEntry): Action[] {
  // An item with one model file gets a plain "Open". With several, each button names its model,
  // and just the first has the primary look. Without files the list is empty.
  const keys = libraryModelFileKeys(entry);
  return keys.map((key, i) => ({
    label: keys.length === 1 ? 'Open' : `Open: ${libraryModelLabel(entry, key)}`,
    tip: 'Open this model in place of the current one. It opens unsaved: Save asks where to keep it.',
    look: i === 0 ? 'primary' : undefined,
    run: () => openLibraryItemModel(entry, key),
  }));
}

function dataSetActions(entry: LibraryIndexEntry, atStart: boolean): Action[] {
  // The general start comes first, then the suggested kinds, adding to a model, saving, and last
  // the models built on the data.
  return [
    {
      label: 'Start an analysis',
      tip: 'A new analysis holding this data set; pick the type of analysis next.',
      look: 'primary',
      // No kind is passed, so the type of analysis is left for the user to choose; the suggestions
      // below pass theirs.
      run: () => startAnalysisFromLibrary(entry),
    },
    ...suggestedAnalyses(entry)
      .slice(0, MOST_SUGGESTED)
      .map((kind) => ({
        label: kind.label,
        tip: `A new analysis of this data set: ${kind.description}`,
        run: () => startAnalysisFromLibrary(entry, kind),
      })),
    {
      ...(atStart
        ? {
            label: 'Open in a new model',
            tip: 'A new model holding a copy of this data set, shown under Data, Data sets, to look at before choosing an analysis. It opens unsaved. The library’s copy is not changed.',
          }
        : {
            label: 'Add to this model',
            tip: 'A copy of this data set in the model you have open, as its own data set: shown under Data, Data sets, to edit or analyse. The library’s copy is not changed.',
          }),
      // The call is the same in both cases; `atStart` changes only the words, since on the Welcome
      // page there is no open model to speak of adding to.
      run: () => addLibraryDataSet(entry),
    },
    {
      label: 'Save CSV',
      tip: 'Save the data set’s CSV file',
      look: 'subtle',
      run: () => saveLibraryCsv(entry),
    },
    ...libraryModelFileKeys(entry).map((key) => ({
      label: `Open: ${libraryModelLabel(entry, key)}`,
      tip: 'Open the model built on this data set, in place of the current one. It opens unsaved: Save asks where to keep it.',
      // These always carry the model's name, even if there is just one, because a bare "Open"
      // could be taken to mean the data set.
      run: () => openLibraryItemModel(entry, key),
    })),
  ];
}
