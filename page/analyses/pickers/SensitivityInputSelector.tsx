/*
 * Two panes for choosing nodes across networks, under one search field. The entries are filtered
 * by the search, then grouped by network; the left pane lists the groups and the right pane the
 * nodes of one of them. The parent holds the selected keys and gets changes through `onToggle` and
 * `onSetMany`, while the search text and the network being viewed are state in here. Groups,
 * counts and the shown network are worked out anew on each render, so they follow the search and
 * the selection.
 */
import { Button, makeStyles, mergeClasses, SearchBox } from '@fluentui/react-components';
import { useState } from 'react';
import { GrowingList } from '../../kit/controls/GrowingList';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { NodeCheckbox } from './NodeChecklist';
import { nodeTip, searched } from './nodeTip';

const useStyles = makeStyles({
  selector: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  panes: {
    display: 'flex',
    maxHeight: '260px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    overflow: 'hidden',
  },
  networks: { width: '40%', overflowY: 'auto', borderRight: '1px solid var(--colorNeutralStroke2)' },
  nodes: { flex: 1, minWidth: 0, overflowY: 'auto', padding: '4px 8px' },
  network: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    height: '26px',
    padding: '0 8px',
    border: 'none',
    borderLeft: '2px solid transparent',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    fontSize: '12px',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  chosen: {
    borderLeftColor: 'var(--colorBrandStroke1)',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
  },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  count: { fontVariantNumeric: 'tabular-nums' },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    minHeight: '24px',
    fontSize: '12px',
    fontWeight: 600,
  },
  id: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
});

/** A node that can be chosen, with its network. */
interface SelectorEntry {
  /**
   * Identifies the node in `selected` and in both callbacks; `id` is never reported back.
   */
  key: string;
  id: string;
  name: string;
  netId: string;
  /**
   * The panes read it from the first entry of a group, so entries with the same `netId` should
   * carry the same name.
   */
  netName: string;
}

interface SensitivityInputSelectorProps {
  entries: readonly SelectorEntry[];
  /**
   * May hold keys that are not among the entries; they are neither shown nor counted.
   */
  selected: ReadonlySet<string>;
  onToggle(key: string): void;
  /** Absent: only one after the other can be chosen. */
  onSetMany?(keys: string[], on: boolean): void;
  /**
   * Blocks the tick boxes and the button for the whole group. Searching and switching between
   * networks still work, so the choice can be looked through.
   */
  disabled?: boolean;
  /**
   * When absent, the network buttons have no swatch.
   */
  netColor?(networkId: string): string;
}

/** Chooses nodes of several networks: the networks at the left, the nodes of one at the right. */
export function SensitivityInputSelector({
  entries,
  selected,
  onToggle,
  onSetMany,
  disabled,
  netColor,
}: SensitivityInputSelectorProps) {
  const styles = useStyles();
  const [search, setSearch] = useState('');
  // Undefined until a network is clicked. Only the id is kept, because the group arrays are
  // rebuilt on each render and an old one would hold stale entries.
  const [chosenId, setChosenId] = useState<string>();
  // Has to stay below the hooks: React needs the same hooks in each render, also when the entries
  // become empty or fill up later.
  if (!entries.length) return null;
  const found = searched(entries, search, (entry) => entry);
  // A `Set` keeps the order of first appearance, so the networks stand in the order in which the
  // found entries bring them. A network without a hit drops out.
  const netIds = [...new Set(found.map(({ netId }) => netId))];
  // Each id was taken from `found`, so no group is empty and reading `group[0]` or `shown[0]`
  // below always gives an entry.
  const groups = new Map(netIds.map((id) => [id, found.filter(({ netId }) => netId === id)] as const));
  // Falls back to the first group when nothing was clicked or the search hides the clicked
  // network. With B clicked and hits in A and C only, A is shown; `chosenId` stays B, so B returns
  // when the search is cleared. Without hits this is undefined, and a message replaces the panes.
  const shown = (chosenId !== undefined && groups.get(chosenId)) || [...groups.values()][0];
  // Looks only at the nodes on show, so under a search the button acts on the hits of this network
  // alone. With 2 of 5 selected it is false and the button selects all 5; with 5 of 5 it is true
  // and the button clears them.
  const allChosen = shown?.every(({ key }) => selected.has(key));
  const countOf = (group: SelectorEntry[]) => {
    const chosen = group.filter(({ key }) => selected.has(key)).length;
    // Two selected of five give "2/5", none gives just 5. The total is that of the hits, so it
    // shrinks while a search is on.
    return chosen ? `${chosen}/${group.length}` : group.length;
  };
  return (
    <div className={styles.selector}>
      <SearchBox
        size="small"
        style={{ maxWidth: '100%' }}
        placeholder="Search all networks…"
        aria-label="Search all networks"
        value={search}
        onChange={(_, { value }) => setSearch(value)}
      />
      {!shown && <MutedText>No inputs match “{search}”.</MutedText>}
      {shown && (
        <div className={styles.panes}>
          <div className={styles.networks}>
            {[...groups].map(([netId, group]) => (
              <button
                key={netId}
                type="button"
                aria-pressed={group === shown}
                className={mergeClasses(styles.network, group === shown && styles.chosen)}
                onClick={() => setChosenId(netId)}
              >
                {netColor && <ColorSwatch color={netColor(netId)} />}
                <TruncationTooltip content={group[0].netName}>
                  <span className={styles.name}>{group[0].netName}</span>
                </TruncationTooltip>
                <span className={styles.count}>{countOf(group)}</span>
              </button>
            ))}
          </div>
          <div className={styles.nodes}>
            <div className={styles.head}>
              <TruncationTooltip content={shown[0].netName}>
                <span className={styles.name}>{shown[0].netName}</span>
              </TruncationTooltip>
              {onSetMany && (
                <Button
                  size="small"
                  appearance="subtle"
                  disabled={disabled}
                  onClick={() =>
                    onSetMany(
                      shown.map(({ key }) => key),
                      !allChosen,
                    )
                  }
                >
                  {allChosen ? 'Clear' : 'Select all'}
                </Button>
              )}
            </div>
            <GrowingList
              key={shown[0].netId}
              count={shown.length}
              item={(i) => {
                // The index is valid because the list gets `shown.length` as its count. The id
                // follows the name only where the two differ, so an entry named by its id doesn't
                // show it twice.
                const { key, id, name, netName } = shown[i];
                return (
                  <div>
                    <NodeCheckbox
                      checked={selected.has(key)}
                      disabled={disabled}
                      onToggle={() => onToggle(key)}
                      tip={nodeTip({ id, name }, netName)}
                      label={
                        <>
                          {name}
                          {name !== id && <span className={styles.id}> {id}</span>}
                        </>
                      }
                    />
                  </div>
                );
              }}
            />
          </div>
        </div>
      )}
    </div>
  );
}
