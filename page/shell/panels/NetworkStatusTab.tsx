/*
 * Draws a table of networks against cases, with a mark for the state of each pair. The tab reads
 * the model, the calculation errors and the active ids from the store, lets the chosen filter
 * divide the networks into sections, and gives each network to a memoized row that works out one
 * cell per case. A sticky head holds the filters, the figures of the active case, the legend and
 * the case columns. Clicks on rows and cells end in one function, which sets the case, if one is
 * given, before it shows the network.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo, type ReactNode, useState } from 'react';
import type { Case, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { counted } from '../../../common/text/countTexts';
import { GrowingList } from '../../kit/controls/GrowingList';
import { ROW_OF_BUTTON, RowButton } from '../../kit/controls/RowButton';
import { DelayedTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { isAnalysisOwnedNetwork, networksByColor, userNetworks } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { selectNetwork, showGeneratedNetwork } from '../../model/views/goToNetworks';
import { modelCaseSummary, networkCalcState } from '../../rules/networks/networkStatus';
import { CaseSwatch, ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { NodeNameWithId, nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { CaseStatusCell, StatusMark } from './CaseStatusCell';
import { hasFailed, STATUS_FILTERS, type StatusFilter, statusSections } from './networkStatusRows';
import { useTreeStyles } from './useTreeStyles';

/**
 * The head sticks to the top and the name column to the left, so both need a background that hides
 * what scrolls beneath them. The name column inherits its own from the line it is in, which
 * therefore has to set one. Neither names nor cells shrink: with 10 cases a head line takes at
 * least 108 + 6 + 240 = 354px, and in a narrower panel it runs over sideways. The rows follow the
 * same rule, so cells stay under their columns.
 */
const useStyles = makeStyles({
  head: {
    position: 'sticky',
    top: 0,
    zIndex: 1,
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    padding: '8px 10px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
  },
  filters: { display: 'flex', flexWrap: 'wrap', gap: '3px' },
  filter: {
    minWidth: '24px',
    height: '24px',
    padding: '0 4px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '10.5px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  chosen: {
    border: '1px solid var(--colorBrandStroke1)',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
  },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  legend: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '4px 10px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '5px' },
  // The columns of the head stand over the cells: both end at the same edge.
  columns: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: 'max-content',
    minWidth: '100%',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '11px',
    lineHeight: '15px',
  },
  // The cells of many cases pass under the names.
  lead: {
    position: 'sticky',
    left: 0,
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    flex: '1 0 108px',
    width: 0,
    height: '100%',
    background: 'inherit',
  },
  cells: { display: 'flex', flexShrink: 0 },
  column: { display: 'grid', placeItems: 'center', width: '24px', height: '15px' },
  activeColumn: { display: 'flex', outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '1px' },
  rows: { width: 'max-content', minWidth: '100%', boxSizing: 'border-box', padding: '0 4px 6px' },
  network: { paddingLeft: '6px', background: 'var(--colorNeutralBackground1)', ...ROW_OF_BUTTON },
  headingCount: { fontWeight: 400 },
});

/** How each network stands in each case. */
export function NetworkStatusTab() {
  // Where both sets have a key of the same name, the tab's own style wins because it is spread
  // last.
  const styles = { ...useTreeStyles(), ...useStyles() };
  const model = useModelStore((state) => state.model);
  const failures = useModelStore((state) => state.caseCalcErrors);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  // Kept in the component, so the tab starts with all networks again whenever it is mounted anew.
  const [filter, setFilter] = useState<StatusFilter>('all');
  // Must stay below the hooks: React needs the same hooks on each render, with or without
  // networks.
  if (!model.networks.length) return <div className={styles.none}>No networks yet.</div>;
  // Places are taken from the whole model before filtering, so a network keeps its swatch under
  // each filter. The one at index 4 still gets 4 when the filter leaves it alone in the list. The
  // lookup further down asserts a hit, so each network in a section has to be in this map.
  const places = new Map(networksByColor(model).map(({ id }, index) => [id, index]));
  return (
    <div>
      <div className={styles.head} data-sticky-head>
        {/* biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line */}
        <div role="group" aria-label="Show" className={styles.filters}>
          {STATUS_FILTERS.map(([each, label]) => (
            <button
              key={each}
              type="button"
              aria-pressed={each === filter}
              className={mergeClasses(styles.filter, each === filter && styles.chosen)}
              onClick={() => setFilter(each)}
            >
              {label}
            </button>
          ))}
        </div>
        <CaseSummary />
        <Legend />
        {model.dataSets.length > 1 && <CaseColumns cases={model.dataSets} activeCaseId={activeCaseId} />}
      </div>
      <div className={styles.rows}>
        {statusSections(model, filter, activeCaseId, failures).map(({ key, label, color, networks }) => (
          <section key={key} aria-label={label}>
            <div className={styles.heading}>
              {color && <ColorSwatch color={color} />}
              <span>{label}</span>
              <span className={styles.headingCount}>{networks.length}</span>
            </div>
            <GrowingList
              count={networks.length}
              item={(i) => (
                <StatusRow
                  network={networks[i]}
                  index={places.get(networks[i].id)!}
                  cases={model.dataSets}
                  failures={failures}
                  activeCaseId={networks[i].id === activeNetworkId ? activeCaseId : undefined}
                />
              )}
            />
          </section>
        ))}
      </div>
    </div>
  );
}

/** The active case in figures, and the cases that failed. */
function CaseSummary() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const failures = useModelStore((state) => state.caseCalcErrors);
  const active = caseById(
    model,
    useModelStore((state) => state.activeCaseId),
  );
  // These figures are for the active case alone, while the list of failed cases below spans the
  // model.
  const { total, calculated, needsCalc, withData } = modelCaseSummary(model, active);
  // Counts the user's networks that failed in the active case, to be taken off the number that
  // need calculation.
  const failedHere = userNetworks(model).filter((network) =>
    hasFailed(model, network, active, failures),
  ).length;
  // A case is named once, however many of its networks failed. This looks at all networks of the
  // model and not just the user's, so a failure in any other network names the case too.
  const failed = model.dataSets.filter((each) =>
    model.networks.some((network) => hasFailed(model, network, each, failures)),
  );
  // Failed networks are reported apart, so they are taken off here. With 5 that need calculation
  // and 2 failed, the text says 3; with 2 and 2 the result is 0 and the text is left out.
  const waiting = needsCalc - failedHere;
  return (
    <div>
      <b>{active?.id ?? '—'}</b> · {calculated}/{total} calculated · {withData} with data
      {waiting > 0 && (
        <>
          {' · '}
          <span className={styles.danger}>{waiting} need recalculation</span>
        </>
      )}
      {failed.length > 0 && (
        <div className={styles.danger}>
          {counted(failed.length, 'case')} failed to calculate: {failed.map(({ id }) => id).join(', ')}
        </div>
      )}
    </div>
  );
}

/**
 * Uses the StatusMark component itself instead of drawings of its own, so a change to a mark shows
 * here as well. Data is not a look but an addition to one, which is why its entry repeats the
 * calculated mark with the flag set.
 */
function Legend() {
  const styles = useStyles();
  const entry = (mark: ReactNode, text: string) => (
    <span className={styles.entry}>
      {mark} {text}
    </span>
  );
  return (
    <div className={styles.legend}>
      {entry(<StatusMark look="calculated" />, 'calculated')}
      {entry(<StatusMark look="needs" />, 'needs calc')}
      {entry(<StatusMark look="failed" />, 'failed')}
      {entry(<StatusMark look="empty" />, 'no nodes')}
      {entry(<StatusMark look="calculated" hasData />, 'has data')}
    </div>
  );
}

/**
 * Takes the same array of cases as the rows and keeps its order, so the third swatch stands over
 * the third cell. The tab shows it from two cases on. The swatch has no text, hence the label and
 * the tooltip with the case id.
 */
function CaseColumns({ cases, activeCaseId }: { cases: Case[]; activeCaseId: string }) {
  const styles = { ...useTreeStyles(), ...useStyles() };
  return (
    <div className={styles.columns}>
      <span className={styles.lead}>Network</span>
      <span className={styles.cells}>
        {cases.map(({ id, uid }) => (
          <DelayedTooltip key={uid ?? id} content={id}>
            <span role="img" aria-label={id} className={styles.column}>
              <span className={id === activeCaseId ? styles.activeColumn : undefined}>
                <CaseSwatch caseId={id} />
              </span>
            </span>
          </DelayedTooltip>
        ))}
      </span>
    </div>
  );
}

interface StatusRowProps {
  network: Network;
  /** Its place among all networks. */
  index: number;
  cases: Case[];
  /**
   * Keyed by case id; the entry of a case is handed to its cell as the reason.
   */
  failures: Record<string, string>;
  /** Only where the network is the active one. */
  activeCaseId?: string;
}

/**
 * Memoized, so a row is drawn again when one of its props changes. Because the active case is
 * passed to the active network's row alone, switching the case leaves the props of the other rows
 * as they were. The button in the row has no handler: its click, by pointer or key, bubbles up to
 * the row. The cells stop that bubbling, otherwise a click on a cell would also run the row's own
 * handler.
 */
const StatusRow = memo(function StatusRow({ network, index, cases, failures, activeCaseId }: StatusRowProps) {
  const styles = { ...useTreeStyles(), ...useStyles() };
  const { id, name } = network;
  // One prop carries two facts: undefined means the network is not active, and then no cell of the
  // row compares as active either.
  const isActive = activeCaseId !== undefined;
  // Read at render without subscribing. A change in the model redraws the row when it arrives
  // through a prop, such as a new network object or a new array of cases.
  const { model } = useModelStore.getState();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its button has the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      data-network-id={id}
      className={mergeClasses(styles.row, styles.network, isActive && styles.active)}
      onClick={() => goTo(id)}
    >
      <span className={styles.lead}>
        <ColorSwatch index={index} />
        <TruncationTooltip content={nameWithId(network)}>
          <RowButton className={styles.name} aria-current={isActive}>
            <NodeNameWithId name={name} id={id} fontSize={12.5} />
          </RowButton>
        </TruncationTooltip>
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the cells are the controls */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <span className={styles.cells} onClick={(event) => event.stopPropagation()}>
        {cases.map((each) => (
          <CaseStatusCell
            key={each.uid ?? each.id}
            network={network}
            each={each}
            calc={networkCalcState(model, network, each)}
            active={each.id === activeCaseId}
            failed={hasFailed(model, network, each, failures)}
            reason={entryOf(failures, each.id)}
            onClick={goTo}
          />
        ))}
      </span>
    </div>
  );
});

/** Shows the network, in the case when one is given. */
function goTo(networkId: string, caseId?: string) {
  const { model, setActiveCase } = useModelStore.getState();
  // The case goes first, so the network is shown with the right one already active. A click on the
  // row gives no case and leaves the active one alone.
  if (caseId) setActiveCase(caseId);
  // Networks that belong to an analysis are reached by a helper of their own.
  if (isAnalysisOwnedNetwork(model, networkById(model, networkId))) showGeneratedNetwork(networkId);
  else selectNetwork(networkId);
}
