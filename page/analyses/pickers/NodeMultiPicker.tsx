import { Button, makeStyles } from '@fluentui/react-components';
import { type ReactNode, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { Disclosure } from '../blocks/Disclosure';
import type { ScopeEntry } from '../particles/particleScope';
import { NodeChecklist } from './NodeChecklist';
import { NodePicker } from './NodePicker';
import { labelOf, networkLabelOf } from './nodeTip';
import { SensitivityInputSelector } from './SensitivityInputSelector';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    minWidth: 0,
    padding: '8px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px', minHeight: '24px' },
  label: { flex: 1, fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
  hint: { fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
  box: {
    maxHeight: '180px',
    overflowY: 'auto',
    padding: '4px 6px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

interface NodeMultiPickerProps {
  eligible: readonly ScopeEntry[];
  selected: ReadonlySet<string>;
  onChange(selected: Set<string>): void;
  entryKey(entry: ScopeEntry): string;
  /** The page works across networks. */
  wholeModel: boolean;
  /** Their order gives the networks' colours. */
  scopeNetIds: readonly string[];
  netById: ReadonlyMap<string, Network>;
  disabled?: boolean;
  label?: string;
  hint?: string;
  showSelectAll?: boolean;
  /** A further choice takes the place of the oldest. */
  max?: number;
  note?: ReactNode;
  /** Offers the view by network also for a page on one network. */
  grouped?: boolean;
}

/** The set of nodes that an analysis reads. */
export function NodeMultiPicker(props: NodeMultiPickerProps) {
  const { eligible, selected, onChange, entryKey, netById, disabled, max, note } = props;
  const { label = 'Nodes', hint, showSelectAll = true } = props;
  const styles = useStyles();
  const ownNetworks = [...netById.values()].filter(({ derivedFrom }) => !derivedFrom);
  return (
    <div className={styles.panel}>
      <div className={styles.head}>
        <span className={styles.label}>
          {label} ({selected.size} of {eligible.length})
          {hint && <span className={styles.hint}> · {hint}</span>}
        </span>
        <Button
          size="small"
          appearance="subtle"
          disabled={disabled || !selected.size}
          onClick={() => onChange(new Set())}
        >
          Clear
        </Button>
        {showSelectAll && max === undefined && (
          <Button
            size="small"
            appearance="subtle"
            disabled={disabled || !eligible.length}
            onClick={() => onChange(new Set(eligible.map(entryKey)))}
          >
            Select all
          </Button>
        )}
      </div>
      {ownNetworks.length <= 1 ? (
        <NodeList {...props} direct />
      ) : (
        <Disclosure closed="Choose nodes…" open="Hide node selection">
          <NodeList {...props} />
        </Disclosure>
      )}
      {note && <div className={styles.note}>{note}</div>}
    </div>
  );
}

/** `direct`: the model has one network, and the list always shows. */
function NodeList({ direct = false, ...props }: NodeMultiPickerProps & { direct?: boolean }) {
  const { eligible, selected, onChange, entryKey, netById, disabled, max, scopeNetIds } = props;
  const styles = useStyles();
  const [search, setSearch] = useState('');
  const [byNetwork, setByNetwork] = useState(false);
  const commit = (keys: readonly string[]) => onChange(new Set(max === undefined ? keys : keys.slice(-max)));
  const setMany = (keys: readonly string[], on: boolean) => {
    const others = [...selected].filter((key) => !keys.includes(key));
    const added = keys.filter((key) => !selected.has(key));
    commit(on ? [...selected, ...added] : others);
  };
  const toggle = (key: string) => setMany([key], !selected.has(key));

  if (direct && max === 1)
    return (
      <NodePicker
        eligible={eligible}
        selected={selected}
        entryKey={entryKey}
        disabled={disabled}
        onPick={(key) => commit(key ? [key] : [])}
      />
    );
  const isGrouped = !direct && (props.grouped || (props.wholeModel && scopeNetIds.length > 1));
  return (
    <>
      {isGrouped && (
        <SegmentedChoice
          ariaLabel="View of the nodes"
          value={byNetwork}
          options={[
            [false, 'Search list'],
            [true, 'By network'],
          ]}
          onChange={(value: boolean) => setByNetwork(value)}
        />
      )}
      {isGrouped && byNetwork ? (
        <SensitivityInputSelector
          entries={eligible.map((entry) => ({
            key: entryKey(entry),
            id: entry.n.id,
            name: labelOf(entry.n),
            netId: entry.netId,
            netName: networkLabelOf(entry, netById),
          }))}
          selected={selected}
          onToggle={toggle}
          onSetMany={setMany}
          disabled={disabled}
          netColor={(netId) => paletteColor(Math.max(0, scopeNetIds.indexOf(netId)))}
        />
      ) : (
        <NodeChecklist
          eligible={eligible}
          selected={selected}
          toggle={toggle}
          entryKey={entryKey}
          wholeModel={!direct && props.wholeModel}
          netById={netById}
          search={search}
          setSearch={setSearch}
          disabled={disabled}
          boxClass={styles.box}
          searchFrom={direct ? 15 : undefined}
        />
      )}
    </>
  );
}
