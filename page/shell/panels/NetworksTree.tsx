/*
 * Lays out the tree of networks, grouped ones first, and runs the menu that its rows open. The
 * component turns the model into rows, and three hooks supply the rest: the badges of each
 * network, which rows are open, and which menu is shown where. Rows get callbacks that take an id
 * and stay the same between renders, as their memoization needs. One menu exists at a time, kept
 * by id and drawn outside the tree element.
 */
import { useArrowNavigationGroup } from '@fluentui/react-components';
import { type MouseEvent, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { useModelProblems } from '../../calculation/problems/useModelProblems';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { networkById } from '../../model/document/modelLookUps';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { GeneratedNetworksList } from './GeneratedNetworksList';
import { NetworkGroupRow } from './NetworkGroupRow';
import { GroupMenuItems, NetworkMenuItems } from './NetworkMenus';
import { NetworkTreeRow } from './NetworkTreeRows';
import { networkMarks, problemSummaries } from './networksTreeData';
import { useTreeStyles } from './useTreeStyles';

/** The user's networks in their groups, then those that analyses own. */
export function NetworksTree() {
  const styles = useTreeStyles();
  // Moves focus between rows with the up and down arrows and returns to the last row when the tree
  // is entered again. Left and right are left to the rows, which fold with them.
  const arrowKeys = useArrowNavigationGroup({ axis: 'vertical', memorizeCurrent: true });
  const tree = useRef<HTMLDivElement>(null);
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const marks = useMarks();
  const { isOpen, setOpen } = useOpenRows(tree);
  const { menu, openMenu, closeMenu } = useRowMenu();
  // The id of the group whose name is being edited. It is held here because the menu starts the
  // editing and the group's row carries it out.
  const [renamed, setRenamed] = useState<string | null>(null);

  const listed = userNetworks(model);
  const groups = model.groups ?? [];
  // A network has the colour of its place among the user's own, here as on the map.
  const places = new Map(listed.map((network, index) => [network.id, { network, index }]));
  // With a, b, c listed and b in a group, a and c come out ungrouped. Their indexes stay 0 and 2,
  // since places were counted before the split.
  const grouped = new Set(groups.flatMap(({ members }) => members));
  const ungrouped = listed.filter(({ id }) => !grouped.has(id));
  // Both lookups assert a hit, so this may be called just for the user's networks, and the marks
  // must have an entry for each of them. Networks are closed unless something opened them; groups
  // are the other way round.
  const row = ({ id }: Network, level: number) => (
    <NetworkTreeRow
      key={id}
      {...places.get(id)!}
      {...marks.get(id)!}
      level={level}
      isActive={id === activeNetworkId}
      isOpen={isOpen(id, false)}
      setOpen={setOpen}
      openMenu={openMenu}
    />
  );
  // Looked up afresh on each render, groups first. If the item is deleted while its menu is open,
  // neither lookup finds it and no menu is drawn.
  const menuGroup = groups.find(({ id }) => id === menu?.id);
  const menuNetwork = networkById(model, menu?.id);
  return (
    <>
      <div ref={tree} role="tree" aria-label="Networks" className={styles.tree} {...arrowKeys}>
        {groups.map((group, index) => {
          // Follows the order of the members, not that of the list. A member that is not among the
          // user's networks is dropped: a and x, with x unknown, give a alone.
          const networks = group.members.flatMap((id) => places.get(id)?.network ?? []);
          return (
            <div key={group.id}>
              <NetworkGroupRow
                group={group}
                index={index}
                networks={networks}
                marks={marks}
                isOpen={isOpen(group.id, true)}
                setOpen={(open) => setOpen(group.id, open)}
                isRenamed={renamed === group.id}
                onRenamed={() => setRenamed(null)}
                openMenu={(event) => openMenu(group.id, event)}
              />
              {isOpen(group.id, true) && (
                <div className={styles.inner}>{networks.map((network) => row(network, 2))}</div>
              )}
            </div>
          );
        })}
        {groups.length > 0 && ungrouped.length > 0 && <div className={styles.heading}>Ungrouped</div>}
        {ungrouped.map((network) => row(network, 1))}
      </div>
      <GeneratedNetworksList userCount={listed.length} />
      {menu && menuGroup && (
        <ContextMenuFrame {...menu} name={`${menuGroup.label} group actions`} onClose={closeMenu}>
          <GroupMenuItems group={menuGroup} onRename={() => setRenamed(menuGroup.id)} />
        </ContextMenuFrame>
      )}
      {menu && menuNetwork && !menuGroup && (
        <ContextMenuFrame {...menu} name={`${menuNetwork.name} actions`} onClose={closeMenu}>
          <NetworkMenuItems network={menuNetwork} />
        </ContextMenuFrame>
      )}
    </>
  );
}

/**
 * Memoized in two steps: a switch of the active case doesn't summarize the diagnostics again, and
 * opening a row or a menu recomputes nothing. The arrays inside the marks thus stay the same
 * objects, without which the memoized rows would be drawn again with the tree.
 */
function useMarks() {
  const model = useModelStore((state) => state.model);
  const activeCase = useModelStore((state) => state.activeCaseId);
  const failures = useModelStore((state) => state.caseCalcErrors);
  const { diagnostics } = useModelProblems();
  const problems = useMemo(() => problemSummaries(diagnostics), [diagnostics]);
  return useMemo(
    () => networkMarks(model, activeCase, failures, problems),
    [model, activeCase, failures, problems],
  );
}

/** Which groups and networks are open, by id: the active network of a model just opened, then what requests say. */
function useOpenRows(tree: { current: HTMLElement | null }) {
  const expandRequest = useModelStore((state) => state.explorerExpandRequest);
  const focusRequest = useModelStore((state) => state.focusNetworkRequest);
  const modelId = useModelStore((state) => state.model.id);
  // An id that is absent has its usual state. Another model replaces the whole map before the
  // browser paints, so no entry of the former one lingers.
  const [open, setAllOpen] = useState<Record<string, boolean>>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another model has other networks
  useLayoutEffect(() => setAllOpen({ [useModelStore.getState().activeNetworkId]: true }), [modelId]);
  // Updates from the previous map, so it needs no dependencies and remains one function for good.
  const setOpen = useCallback((id: string, isOpen: boolean) => {
    setAllOpen((before) => ({ ...before, [id]: isOpen }));
  }, []);
  useEffect(() => {
    if (!expandRequest) return;
    const { groups = [], networks } = useModelStore.getState().model;
    // Writes an entry for every id, also when closing. An empty map would not do, because groups
    // without an entry count as open.
    setAllOpen(Object.fromEntries([...groups, ...networks].map(({ id }) => [id, expandRequest.open])));
  }, [expandRequest]);
  useEffect(() => {
    if (!focusRequest) return;
    const { id } = focusRequest;
    // The group has to open too, since the rows in a closed group are not rendered and could not
    // be scrolled to.
    const group = useModelStore.getState().model.groups?.find(({ members }) => members.includes(id));
    setAllOpen((before) => ({ ...before, [id]: true, ...(group && { [group.id]: true }) }));
    // Waits for the next frame, when the rows just opened are in the document. A newer request or
    // an unmount cancels the pending scroll.
    const frame = requestAnimationFrame(() =>
      tree.current
        ?.querySelector(`[data-network-id="${CSS.escape(id)}"]`)
        ?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
    );
    return () => cancelAnimationFrame(frame);
  }, [focusRequest, tree]);
  // A stored false counts and just a missing entry falls back: a group asked with true is closed
  // after somebody closed it, and open if nobody touched it.
  return { isOpen: (id: string, usually: boolean) => entryOf(open, id) ?? usually, setOpen };
}

/** The menu of a group or a network. The row has the focus again when it closes. */
function useRowMenu() {
  const [menu, setMenu] = useState<{ id: string; x: number; y: number; row: HTMLElement } | null>(null);
  const openMenu = useCallback((id: string, event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    // Finds the row from the row itself on a context menu, or from the button inside it. Each
    // caller must therefore sit in an element with the treeitem role.
    const row = event.currentTarget.closest<HTMLElement>('[role="treeitem"]')!;
    const { left, bottom } = event.currentTarget.getBoundingClientRect();
    // A right click at 120, 300 opens the menu there; a button whose left edge is at 200 and
    // bottom at 48 opens it at 200, 48.
    const place =
      event.type === 'contextmenu' ? { x: event.clientX, y: event.clientY } : { x: left, y: bottom };
    setMenu({ id, ...place, row });
  }, []);
  const closeMenu = () => {
    // Comes before the state is cleared, while the row is still known.
    menu?.row.focus();
    setMenu(null);
  };
  return { menu, openMenu, closeMenu };
}
