/*
 * Lists the networks that belong to analyses or learning networks, as expandable entries below the
 * user's own. Entries are derived from the model and kept until it changes; which of them are
 * expanded is local state keyed by entry id. The store decides which network is highlighted, and a
 * change of the entry holding it expands that entry. Clicks go back to the store, to open an
 * analysis or show a network read-only.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ComponentType, type SVGProps, useEffect, useMemo, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { DataAnalysisIcon } from '../../analyses/catalogue/AnalysisIcons';
import { analysisKindIcon } from '../../analyses/catalogue/analysisKinds';
import { AppTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import {
  distinctNetworkLabels,
  isAnalysisOwnedNetwork,
  isLearningOwned,
} from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { showGeneratedNetwork } from '../../model/views/goToNetworks';
import { hasView } from '../../model/views/workspaceViews';
import { useTreeStyles } from './useTreeStyles';

/**
 * `as const` keeps the values as literal types, which makeStyles needs to accept them as CSS
 * values after spreading.
 */
const PLAIN_BUTTON = {
  border: 'none',
  background: 'transparent',
  color: 'inherit',
  fontFamily: 'inherit',
  textAlign: 'left',
  cursor: 'pointer',
} as const;

/**
 * Spread PLAIN_BUTTON before a style's own values: in `chevron` the grey color follows it and
 * wins, while the other order would restore the inherited color.
 */
const useStyles = makeStyles({
  list: { padding: '0 6px 6px' },
  entry: { paddingRight: 0 },
  chevron: {
    ...PLAIN_BUTTON,
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '24px',
    height: '24px',
    margin: '0 -3px',
    padding: 0,
    color: 'var(--colorNeutralForeground3)',
    fontSize: '12px',
  },
  title: {
    ...PLAIN_BUTTON,
    display: 'flex',
    flex: 1,
    alignItems: 'center',
    gap: '6px',
    minWidth: 0,
    height: '26px',
    padding: '0 6px 0 0',
    font: 'inherit',
  },
  icon: { flexShrink: 0, fontSize: '16px', color: 'var(--colorNeutralForeground2)' },
  network: { ...PLAIN_BUTTON, width: '100%' },
  generated: {
    padding: '2px 6px 2px 33px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
});

/** An analysis, or a learning network, with the networks that it owns. */
interface GeneratedEntry {
  /** The analysis id, or "net:<network id>". */
  id: string;
  title: string;
  icon: ComponentType<SVGProps<SVGSVGElement>>;
  /**
   * Has at least one network, since generatedEntries drops entries without.
   */
  nets: Network[];
  /** Absent while there is no view of analyses. */
  open?(): void;
}

/** The networks that the user did not build: to look at, under the analysis that made them. */
export function GeneratedNetworksList({ userCount }: { userCount: number }) {
  // Where both sheets define a key, the class from this file replaces the shared one.
  const styles = { ...useTreeStyles(), ...useStyles() };
  const model = useModelStore((state) => state.model);
  const shownId = useModelStore(highlightedNetwork);
  const entries = useMemo(() => generatedEntries(model), [model]);
  const [open, setOpen] = useState<Record<string, boolean>>({});
  // Reduced to an id, so the effect below runs when the highlight enters another entry, not when
  // it moves between networks of the same one. The user can therefore collapse the entry while its
  // network is still highlighted.
  const shownEntry = entries.find(({ nets }) => nets.some(({ id }) => id === shownId))?.id;
  useEffect(() => {
    // Adds to the expanded entries and leaves the others as they are.
    if (shownEntry) setOpen((before) => ({ ...before, [shownEntry]: true }));
  }, [shownEntry]);
  // With no entries, the empty message appears only if the user has no networks either; otherwise
  // nothing is rendered.
  if (!entries.length) return userCount > 0 ? null : <div className={styles.none}>No networks yet.</div>;
  return (
    <div className={styles.list}>
      {!userCount && (
        <div className={styles.none}>
          No networks of your own yet: each network here belongs to an analysis below. Add one to your model
          from its analysis.
        </div>
      )}
      <div className={styles.heading}>Analyses</div>
      {entries.map((entry) => (
        <div key={entry.id}>
          <EntryRow
            entry={entry}
            isOpen={!!entryOf(open, entry.id)}
            onToggle={() => setOpen({ ...open, [entry.id]: !entryOf(open, entry.id) })}
          />
          {entryOf(open, entry.id) && <OwnedNetworks nets={entry.nets} shownId={shownId} />}
        </div>
      ))}
    </div>
  );
}

/** The network that is looked at, be it inside its analysis. */
function highlightedNetwork(state: StoreState): string {
  // Returns a plain string, so the list renders again only when the highlighted id itself changes,
  // not on every change to the fields read here.
  const { workspace, ownedNetworkShown, analysisTab, analysePage, activeNetworkId } = state;
  // An owned network counts only while a network tab is showing it. With the analyses workspace
  // open and "n7" as the owned network, a network tab highlights "n7"; if neither tab is
  // "network", the active network is highlighted instead.
  const isInside = analysisTab === 'network' || analysePage?.tab === 'network';
  return workspace === 'analyses' && ownedNetworkShown && isInside && hasView('analyses')
    ? ownedNetworkShown
    : activeNetworkId;
}

/**
 * Builds the entries for analyses first and learning networks after them. It makes new objects on
 * each run, which is why the caller memoizes it by model.
 */
function generatedEntries(model: Model): GeneratedEntry[] {
  // The key is an analysis id or "net:<network id>", the same form as the entry ids, so both
  // sources share this lookup.
  const owned = (key: string) =>
    generatedNetworksOf(model, key).filter((network) => isAnalysisOwnedNetwork(model, network));
  const ofAnalyses = (model.analyses ?? []).map(({ id, title, kind }) => ({
    id,
    title,
    icon: analysisKindIcon(kind),
    nets: owned(id),
    open: hasView('analyses') ? () => useModelStore.getState().openAnalysis(id) : undefined,
  }));
  // A learning network is itself the heading of its entry, and the networks generated from it go
  // below. Those that are a series view of another network get no heading.
  const learned = model.networks
    .filter((network) => isLearningOwned(network) && !network.seriesViewOf)
    .map(({ id, name }) => ({
      id: `net:${id}`,
      title: name,
      icon: DataAnalysisIcon,
      nets: owned(`net:${id}`),
      // Looks for the view on click and otherwise shows the network itself, so these entries can
      // be opened either way. Analyses have no network to fall back on, so theirs is left
      // undefined.
      open: () =>
        hasView('analyses') ? useModelStore.getState().openAnalysePage(id) : showGeneratedNetwork(id),
    }));
  // Drops analyses and learning networks that own nothing to list.
  return [...ofAnalyses, ...learned].filter(({ nets }) => nets.length);
}

interface EntryRowProps {
  entry: GeneratedEntry;
  isOpen: boolean;
  onToggle(): void;
}

/**
 * The chevron and the title are separate buttons, so opening an analysis is not the same as
 * expanding its entry. Without an `open`, the title expands and collapses too. `icon` is renamed
 * because JSX takes a lowercase tag for an HTML element.
 */
function EntryRow({ entry: { title, icon: Icon, open }, isOpen, onToggle }: EntryRowProps) {
  const styles = { ...useTreeStyles(), ...useStyles() };
  return (
    <div className={mergeClasses(styles.row, styles.entry)}>
      <button
        type="button"
        className={styles.chevron}
        aria-label={`Generated networks of ${title}`}
        aria-expanded={isOpen}
        onClick={onToggle}
      >
        {isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
      </button>
      <TruncationTooltip content={open ? `${title}: open the analysis` : title}>
        <button type="button" className={styles.title} onClick={open ?? onToggle}>
          <Icon className={styles.icon} />
          <span className={styles.name}>{title}</span>
        </button>
      </TruncationTooltip>
    </div>
  );
}

function OwnedNetworks({ nets, shownId }: { nets: Network[]; shownId: string }) {
  const styles = { ...useTreeStyles(), ...useStyles() };
  // Labels are worked out among this entry's networks alone, so two entries may show the same one.
  // The tooltip gives the full name.
  const labels = distinctNetworkLabels(nets);
  return (
    <>
      <div className={styles.generated}>Generated ({nets.length}), read-only</div>
      {nets.map(({ id, name }) => (
        <AppTooltip
          key={id}
          content={`${name}: open it on the canvas, read-only`}
          relationship="description"
          positioning="after"
        >
          <button
            type="button"
            aria-current={id === shownId}
            className={mergeClasses(styles.row, styles.node, styles.network, id === shownId && styles.active)}
            onClick={() => showGeneratedNetwork(id)}
          >
            <span className={styles.name}>{labels.get(id) ?? name}</span>
          </button>
        </AppTooltip>
      ))}
    </>
  );
}
