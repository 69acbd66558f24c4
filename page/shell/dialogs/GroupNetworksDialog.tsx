/*
 * Renders a floating window whose selection is derived afresh on each render: the search text
 * gives the matches, and the ticked networks are either those matches or a set the user chose by
 * hand. From the selection come the count, the proposed group name and the networks handed to the
 * assigning step, which writes the group to the model store, brings those networks into focus and
 * closes the window. Whether the window is open lives in the store, while search, ticks, target
 * and typed name are local state.
 */
import { Button, Checkbox, Dropdown, Input, makeStyles, Option } from '@fluentui/react-components';
import { GroupRegular, SearchRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { NothingYet } from '../../kit/blocks/NothingYet';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { commonNamePrefix, filterNetworksByPattern } from '../../model/networks/groupSuggestions';
import { groupOfNetwork, networkGroupColor } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';

/**
 * The dropdown value for creating a group. It must differ from the id of an existing group,
 * because the target is found by comparing ids.
 */
const NEW_GROUP = '';

const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '10px', fontSize: '12px', lineHeight: '16px' },
  line: { display: 'flex', alignItems: 'center', gap: '6px' },
  wide: { flex: 1, minWidth: 0 },
  list: {
    display: 'flex',
    flexDirection: 'column',
    maxHeight: '40vh',
    padding: '4px 0',
    overflow: 'auto',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  network: { display: 'flex', alignItems: 'center', gap: '6px' },
  id: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
  assign: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px',
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  field: { minWidth: '120px', flex: 1 },
});

/** Finds networks by name and puts the ticked ones into a group. What was typed stays while the window is closed. */
export function GroupNetworksDialog() {
  const styles = useStyles();
  const isOpen = useModelStore((state) => state.groupDialogOpen);
  const model = useModelStore((state) => state.model);
  const [search, setSearch] = useState('');
  /** Null: whatever the search finds. */
  const [picked, setPicked] = useState<ReadonlySet<string> | null>(null);
  // Holds an id and not the group itself, so a renamed group shows its current label, and a
  // deleted one falls back to a new group.
  const [target, setTarget] = useState(NEW_GROUP);
  // Null until the user edits the name field. Up to then the field follows the proposal as the
  // ticks change.
  const [typedName, setTypedName] = useState<string | null>(null);
  // This has to stay below the hooks above, since React needs the same hooks to run on each
  // render, open or closed.
  if (!isOpen) return null;

  const groups = model.groups ?? [];
  const matches = filterNetworksByPattern(model, search);
  // Filtering the model's own list keeps the networks in model order and drops picked ids that
  // have left the model. With nothing picked by hand and three matches among ten networks, those
  // three are ticked. The checkboxes compare by object identity, so the matches must be the same
  // objects as in the model.
  const ticked = model.networks.filter(({ id }) =>
    picked ? picked.has(id) : matches.some((each) => each.id === id),
  );
  const targetGroup = groups.find(({ id }) => id === target);
  // Names without a common start give an empty prefix, and then the search text serves as the
  // proposal, wildcards included. A network without a name takes part with its id.
  const proposed = commonNamePrefix(ticked.map(({ id, name }) => name || id)) || search.trim();
  // Only null falls back to the proposal. A field that the user has emptied stays empty instead of
  // filling itself again.
  const name = typedName ?? proposed;
  const { setGroupDialogOpen, applyAutoGroups, showNotice } = useModelStore.getState();

  const tick = (id: string, on: boolean) => {
    // Starts from what is ticked now and not from the picked set, which may be null. If the search
    // finds A, B and C and the user unticks B, the set becomes A and C, and from then on it is a
    // choice made by hand.
    const ids = new Set(ticked.map((network) => network.id));
    if (on) ids.add(id);
    else ids.delete(id);
    setPicked(ids);
  };
  const suggest = () => {
    // The check comes before the change, so that neither the groups nor the notice appear when the
    // edit is refused.
    if (refusedWhileCalculating()) return;
    applyAutoGroups('add');
    showNotice('Suggested groups added', 'Grouped networks that share a module name (existing groups kept).');
  };
  return (
    <FloatingWindow
      title="Group networks"
      icon={<GroupRegular />}
      initial={{ x: 200, y: 100, w: 460, h: 580 }}
      onClose={() => setGroupDialogOpen(false)}
    >
      <div className={styles.page}>
        <div>
          Search network names, tick the ones you want, and group them. The search is a plain match on the
          name/id; use <b>*</b> for any run of characters and <b>?</b> for a single one. A network belongs to
          one group, so any you pick are moved out of their current group.
        </div>
        <div className={styles.line}>
          <Input
            size="small"
            className={styles.wide}
            aria-label="Search networks"
            placeholder="Search networks (e.g. Portfolio*Y1?)"
            contentBefore={<SearchRegular />}
            value={search}
            onChange={(_, { value }) => {
              setSearch(value);
              // A new search drops the ticks made by hand and selects all that it finds. The
              // button for selecting all works the same way, by going back to null, whereas the
              // one for none stores an empty set.
              setPicked(null);
            }}
          />
          <AppTooltip content="Suggest groups from module names (non-destructive)" relationship="description">
            <Button size="small" onClick={suggest}>
              Suggest by name
            </Button>
          </AppTooltip>
        </div>
        <div className={styles.line}>
          <span className={styles.wide}>
            {matches.length} {matches.length === 1 ? 'match' : 'matches'} · {ticked.length} selected
          </span>
          <Button size="small" appearance="subtle" onClick={() => setPicked(null)}>
            Select all
          </Button>
          <Button size="small" appearance="subtle" onClick={() => setPicked(new Set())}>
            None
          </Button>
        </div>
        <div className={styles.list}>
          {matches.map((network) => (
            <Checkbox
              key={network.id}
              checked={ticked.includes(network)}
              onChange={(_, { checked }) => tick(network.id, checked === true)}
              label={<NetworkLabel model={model} network={network} />}
            />
          ))}
          {!matches.length && <NothingYet title="No networks match." />}
        </div>
        <div className={styles.assign}>
          Assign to
          <Dropdown
            size="small"
            className={styles.field}
            aria-label="Assign to"
            value={targetGroup?.label ?? 'New group'}
            selectedOptions={[targetGroup ? target : NEW_GROUP]}
            onOptionSelect={(_, { optionValue }) => setTarget(optionValue ?? NEW_GROUP)}
          >
            <Option value={NEW_GROUP}>New group</Option>
            {groups.map(({ id, label }) => (
              <Option key={id} value={id}>
                {label}
              </Option>
            ))}
          </Dropdown>
          {!targetGroup && (
            <Input
              size="small"
              className={styles.field}
              aria-label="Group name"
              placeholder="Group name"
              value={name}
              onChange={(_, { value }) => setTypedName(value)}
            />
          )}
          <Button
            size="small"
            appearance="primary"
            disabled={!ticked.length}
            onClick={() => assign(ticked, name.trim(), targetGroup)}
          >
            {targetGroup ? 'Add to group' : 'Create group'}
          </Button>
        </div>
      </div>
    </FloatingWindow>
  );
}

function NetworkLabel({ model, network }: { model: Model; network: Network }) {
  const styles = useStyles();
  const group = groupOfNetwork(model.groups, network.id);
  // The place in the list of groups goes into the swatch colour. The assertion holds because a
  // group can only have been found in a list that exists; -1 is never used for a colour, as the
  // swatch needs a group.
  const index = group ? model.groups!.indexOf(group) : -1;
  return (
    <span className={styles.network}>
      {network.name || network.id}
      {network.name && network.name !== network.id && <span className={styles.id}>{network.id}</span>}
      {group && (
        <>
          <ColorSwatch color={networkGroupColor(group, index)} size={8} />
          <MutedText>in {group.label}</MutedText>
        </>
      )}
    </span>
  );
}

/**
 * Takes the ticked networks and an already trimmed name. The name counts only without a target,
 * since an existing group keeps its own label.
 */
function assign(ticked: Network[], name: string, target?: { id: string; label: string }) {
  if (refusedWhileCalculating()) return;
  const { createGroup, addToGroup, setWorkspace, focusNetworks, showNotice, setGroupDialogOpen } =
    useModelStore.getState();
  const ids = ticked.map(({ id }) => id);
  // An empty name is passed on as undefined, which leaves the naming to the store.
  if (target) addToGroup(target.id, ids);
  else createGroup(name || undefined, ids);
  setWorkspace('model');
  focusNetworks(ids);
  const count = ids.length === 1 ? '1 network' : `${ids.length} networks`;
  // Without a target and without a name the notice says “group”, so it never quotes an empty
  // label.
  showNotice('Networks grouped', `${count} → “${target?.label ?? (name || 'group')}”.`);
  setGroupDialogOpen(false);
}
