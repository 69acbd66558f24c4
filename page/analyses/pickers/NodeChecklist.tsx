import { Checkbox, makeStyles, mergeClasses, SearchBox } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import { GrowingList } from '../../kit/controls/GrowingList';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import type { ScopeEntry } from '../particles/particleScope';
import { labelOf, networkLabelOf, nodeTip, searched } from './nodeTip';

const useStyles = makeStyles({
  list: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  box: { display: 'flex', flexDirection: 'column', minWidth: 0, fontSize: '12px', lineHeight: '16px' },
  // A line of its own height would make the row higher, and the list scroll.
  suffix: { fontSize: '11px', lineHeight: 1, color: 'var(--colorNeutralForeground3)' },
});

/** The network of a node, after its name. */
export function NetworkSuffix({ name }: { name: string }) {
  return <span className={useStyles().suffix}> · {name}</span>;
}

/** A tick box with the name of a node and a tip that tells it from others. */
export function NodeCheckbox({
  label,
  tip,
  checked,
  disabled,
  onToggle,
}: {
  label: React.ReactNode;
  tip: string;
  checked: boolean;
  disabled?: boolean;
  onToggle(): void;
}) {
  return (
    <Checkbox
      size="medium"
      checked={checked}
      disabled={disabled}
      onChange={onToggle}
      style={{ minHeight: 24 }}
      input={{ style: { height: 24 } }}
      indicator={{ style: { margin: '4px 8px' } }}
      label={{
        style: { padding: '4px 8px 4px 0', fontSize: 12, lineHeight: '16px' },
        children: (
          <TipOnDemand content={<MultilineText text={tip} />}>
            <span>{label}</span>
          </TipOnDemand>
        ),
      }}
    />
  );
}

interface NodeChecklistProps {
  eligible: readonly ScopeEntry[];
  selected: ReadonlySet<string>;
  toggle(key: string): void;
  entryKey(entry: ScopeEntry): string;
  /** Each node stands with its network. */
  wholeModel: boolean;
  netById: ReadonlyMap<string, Network>;
  search: string;
  setSearch(text: string): void;
  disabled?: boolean;
  boxClass?: string;
  /** Above so many nodes there is a search field. */
  searchFrom?: number;
  /** Stands in place of an empty list. */
  nothing?: string;
  placeholder?: string;
}

const NO_NODES =
  'No eligible nodes in this scope (everything here is fixed by this case’s observations or has a single state).';

/** Chooses any number of nodes. */
export function NodeChecklist({
  eligible,
  selected,
  toggle,
  entryKey,
  wholeModel,
  netById,
  search,
  setSearch,
  disabled,
  boxClass,
  searchFrom = 8,
  nothing = NO_NODES,
  placeholder = 'Search nodes…',
}: NodeChecklistProps) {
  const styles = useStyles();
  const listed = searched(eligible, search, ({ n }) => n);
  return (
    <div className={styles.list}>
      {/* A search goes on when the list gets shorter under it. */}
      {(eligible.length > searchFrom || search) && (
        <SearchBox
          size="small"
          placeholder={placeholder}
          aria-label={placeholder}
          value={search}
          onChange={(_, { value }) => setSearch(value)}
        />
      )}
      <div className={mergeClasses(styles.box, boxClass)}>
        {!eligible.length && <MutedText>{nothing}</MutedText>}
        {eligible.length > 0 && !listed.length && <MutedText>No nodes match “{search}”.</MutedText>}
        <GrowingList
          count={listed.length}
          item={(i) => {
            const entry = listed[i];
            const key = entryKey(entry);
            const network = networkLabelOf(entry, netById);
            return (
              <NodeCheckbox
                checked={selected.has(key)}
                disabled={disabled}
                onToggle={() => toggle(key)}
                tip={nodeTip(entry.n, network)}
                label={
                  <>
                    {labelOf(entry.n)}
                    {wholeModel && <NetworkSuffix name={network} />}
                  </>
                }
              />
            );
          }}
        />
      </div>
    </div>
  );
}
