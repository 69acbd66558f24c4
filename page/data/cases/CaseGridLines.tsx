/*
 * Draws the lines of the case grid that stand between the rows: headings of node groups and
 * networks, plain labels, a hint for an empty group and a note on where observations come from.
 * `AcrossLine` chooses by the kind of the line and hands group headings to `NodeGroupHeader`,
 * while the rest are laid in a band across the columns. `DataSetLine` can also be used by itself,
 * with the network named in its text. Which groups are collapsed is read from the model store, and
 * toggling a group or opening notes goes back there.
 */
import { makeStyles } from '@fluentui/react-components';
import { NoteRegular } from '@fluentui/react-icons';
import type { DataTable, Network } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { IconButton } from '../../kit/controls/IconButton';
import { isPlaceholderName } from '../../model/document/placeholderNames';
import { useModelStore } from '../../model/store/modelStore';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { networkColor } from '../../widgets/pickers/NetworkPicker';
import { useModelLocked } from '../../widgets/useModelLocked';
import { openDataTable } from '../tables/openDataTable';
import { useGridStyles } from './CaseGridFrame';
import { useHeaderStyles } from './CaseGridHeaders';
import type { GridLine } from './caseGridRows';
import { NodeGroupHeader } from './NodeGroupControls';

const useLineStyles = makeStyles({
  label: {
    display: 'flex',
    alignItems: 'center',
    height: '100%',
    padding: '0 8px',
    fontSize: '10.5px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  empty: {
    display: 'flex',
    alignItems: 'center',
    height: '100%',
    padding: '0 12px',
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
  line: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 8px',
    whiteSpace: 'nowrap',
  },
  strong: { fontWeight: 600 },
  muted: { color: 'var(--colorNeutralForeground3)' },
  link: {
    padding: '0 4px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorBrandForeground1)',
    font: 'inherit',
    cursor: 'pointer',
    ':hover': { textDecoration: 'underline' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

/** A line of the grid that is no row: it goes across all columns. */
export function AcrossLine({ line, isUse }: { line: Exclude<GridLine, { kind: 'row' }>; isUse: boolean }) {
  // All hooks come before the early return for groups, because React needs the same hooks in the
  // same order whenever this is drawn, even if the line changes its kind.
  const styles = useLineStyles();
  const grid = useGridStyles();
  const calculating = useModelLocked();
  const collapsed = useModelStore((state) => state.dataGroupsCollapsed);
  // A group heading brings its own layout, so it gets no band around it. With three groups, index
  // 0 is the first and index 2 the last; a single group is both. Collapsing stays possible even
  // where `disabled` is true.
  if (line.kind === 'group')
    return (
      <NodeGroupHeader
        group={line.group}
        index={line.index}
        first={line.index === 0}
        last={line.index === line.count - 1}
        disabled={calculating || isUse}
        collapsed={collapsed.includes(line.group.id)}
        onToggle={() => useModelStore.getState().toggleDataGroupCollapsed(line.group.id)}
      />
    );
  // The entries are functions so that only the one for this kind is run. Each checks the kind
  // again because a lookup by key does not narrow the type of `line`. Groups have returned already
  // and need no entry; another kind of line would need one here.
  const content = {
    network: () => line.kind === 'network' && <NetworkLine network={line.network} />,
    dataSet: () => line.kind === 'dataSet' && <DataSetLine table={line.table} />,
    label: () => line.kind === 'label' && <div className={styles.label}>{line.text}</div>,
    empty: () => (
      <div className={styles.empty}>No nodes yet — use the row tag menu to add nodes to this group.</div>
    ),
  }[line.kind]();
  return (
    <div className={grid.band} style={{ height: '100%', boxSizing: 'border-box' }}>
      <div className={grid.across}>{content}</div>
    </div>
  );
}

/** The line over the rows of a network. */
function NetworkLine({ network }: { network: Network }) {
  const styles = useLineStyles();
  const header = useHeaderStyles();
  const color = useModelStore(({ model }) => networkColor(model, network.id));
  const { id, name, description, nodes } = network;
  // Empty when there are no real notes, and then there is no button at all: unlike a row header,
  // this line offers no way to add them. The `!` leans on a missing description counting as a
  // placeholder.
  const notes = isPlaceholderName(description, name) ? '' : description!;
  return (
    <div className={styles.line}>
      <ColorSwatch color={color} />
      <span className={styles.strong}>{name || id}</span>
      {name && name !== id && <span className={header.id}>{id}</span>}
      <span className={styles.muted}>· {counted(nodes.length, 'node')}</span>
      {notes && (
        <IconButton
          icon={<NoteRegular />}
          name="Network notes"
          tip={notes}
          onClick={() => useModelStore.getState().openNotes({ kind: 'network', networkId: id })}
        />
      )}
    </div>
  );
}

/** Says where the observations of a learning network are. */
export function DataSetLine({ network, table }: { network?: Network; table: DataTable }) {
  // The network is named only if the caller passes it. `AcrossLine` leaves it out, whereas the
  // table with cases as rows shows these lines above the grid, away from the names of the
  // networks, and so passes it.
  const styles = useLineStyles();
  return (
    <div className={styles.line}>
      <span>
        {network && `${network.name}: `}Observations from data set <strong>{table.name}</strong>,{' '}
        {counted(table.rows.length, 'row')}, the same in every case
      </span>
      <button
        type="button"
        className={styles.link}
        aria-label={`Open data set ${table.name}`}
        onClick={() => openDataTable(table.id)}
      >
        Open
      </button>
    </div>
  );
}
