import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import type { ScopeEntry } from '../particles/particleScope';
import { NodeChecklist } from './NodeChecklist';
import { NodePicker } from './NodePicker';
import { labelOf, networkLabelOf } from './nodeTip';
import { SensitivityInputSelector } from './SensitivityInputSelector';

const useStyles = makeStyles({
  box: {
    maxHeight: '180px',
    overflowY: 'auto',
    padding: '4px 6px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
});

export interface NodeListProps {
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
  /** What the nodes are to the page: "Drivers". */
  label?: string;
  /** A further choice takes the place of the oldest. */
  max?: number;
  /** Offers the view by network also for a page on one network. */
  grouped?: boolean;
  /** The model has one network. */
  direct?: boolean;
  listClass?: string;
  /** Stands in place of an empty list. */
  nothing?: string;
  placeholder?: string;
}

/** Whether the user has at most one network: then no node needs the name of its own. */
export function isOneNetwork(networks: Iterable<Network>): boolean {
  return [...networks].filter(({ derivedFrom }) => !derivedFrom).length <= 1;
}

/** Chooses nodes from a list that can be searched, or by their networks. */
export function NodeList({ direct = false, label = 'Nodes', ...props }: NodeListProps) {
  const { eligible, selected, onChange, entryKey, netById, disabled, max, scopeNetIds } = props;
  const styles = useStyles();
  const [search, setSearch] = useState('');
  const [byNetwork, setByNetwork] = useState(false);
  const commit = (keys: readonly string[]) => {
    if (max === undefined || keys.length <= max) return onChange(new Set(keys));
    // What the list doesn't show must not push out what it shows.
    const listed = new Set(eligible.map(entryKey));
    onChange(new Set(keys.filter((key) => listed.has(key)).slice(-max)));
  };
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
          ariaLabel={`View of the ${label.toLowerCase()}`}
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
          onSetMany={max === undefined ? setMany : undefined}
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
          boxClass={props.listClass ?? styles.box}
          searchFrom={direct ? 15 : undefined}
          nothing={props.nothing}
          placeholder={props.placeholder}
        />
      )}
    </>
  );
}
