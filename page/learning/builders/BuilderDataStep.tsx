/*
 * Renders the data step of a builder form around state that the caller owns. Choices and edits
 * made in the chooser go out through `data.choose` and `data.edit`; the table that comes back in
 * `data` then decides whether the sharing warning, the preview, the example note and the source
 * line appear. The one thing remembered here is the table that was present at mount, which tells
 * data changed since then from data the form opened with.
 */
import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { DataSetChooser } from '../data/DataSetChooser';
import { useTypedData } from '../data/useTypedData';
import { DataPreview, type DataPreviewProps } from './DataPreview';
import { DataSourceLine, SharedDataSetWarning } from './DataSourceNotes';
import type { BuilderDataTable } from './useBuilderDataTable';

const MADE_UP = 'Made-up example data, so there is something to learn from — replace it with your own.';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
});

interface BuilderDataStepProps extends Omit<DataPreviewProps, 'table'> {
  data: BuilderDataTable;
  editId: string | null;
  networkName: string;
  exampleNote?: string;
}

/** The first step of a form that reads a table: which data set, and its rows on request. */
export function BuilderDataStep({
  data,
  editId,
  networkName,
  exampleNote = MADE_UP,
  ...preview
}: BuilderDataStepProps) {
  const styles = useStyles();
  const { table, source, isExample } = data;
  const isCopy = table.origin?.kind === 'copy';
  const isStored = useModelStore(({ model }) => !!model.dataTables?.some(({ id }) => id === table.id));
  // There is no setter, so this keeps the table of the first render until the step unmounts.
  const [opened] = useState(data.data.table);
  // Compares object identity, not content: another table object with equal rows counts as changed.
  const isOwn = !isStored && !isExample && data.data.table !== opened;
  // A draft goes first. The hook must run on each render, so `undefined` is passed when there is
  // nothing to hand over.
  useTypedData(data.draft ?? (isOwn ? data.data.table : undefined));
  return (
    <div className={styles.step}>
      {editId && !data.draft?.isOther && (
        <SharedDataSetWarning constructId={editId} onCopy={() => data.separate(editId)} />
      )}
      <DataSetChooser
        constructId={editId ?? undefined}
        value={data.data}
        onChange={data.choose}
        draft={data.draft}
        onDraft={data.edit}
        networkName={networkName}
        source={isCopy ? table.origin?.from : undefined}
        showRoles={false}
        // A data set that was chosen is settled; data that are still to be replaced are shown.
        folded={!isStored && !isCopy && <DataPreview table={table} {...preview} />}
      />
      {isExample && !editId && <MutedText>{exampleNote}</MutedText>}
      {source && !isStored && !isCopy && <DataSourceLine source={source} onClear={data.clearSource} />}
    </div>
  );
}
