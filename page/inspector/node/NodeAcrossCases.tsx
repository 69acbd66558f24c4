/*
 * Lists the model's own cases with what is known of one node in each, so that findings can be
 * compared and edited side by side. Each row marks whether its case is the active one, makes it
 * active on a click, and hands node, case and network to the observation cell. A case's place in
 * the list decides its colour, in the swatch and in the tint of the active row.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import { tintColor } from '../../kit/charts/displayColours';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { GrowingList } from '../../kit/controls/GrowingList';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { ObservationCell } from '../observations/ObservationCell';

/**
 * The name button is at least 24px high to be easy to hit, but its margin of −4px above and below
 * takes 8px off again, so in the row it needs no more than the 16px of one text line.
 */
const useStyles = makeStyles({
  list: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    margin: '0 -10px',
    padding: '8px 2px 0',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  heading: { padding: '0 8px 2px' },
  case: { display: 'flex', flexDirection: 'column', gap: '4px', padding: '4px 8px 6px', borderRadius: '4px' },
  name: {
    display: 'inline-flex',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: '6px',
    maxWidth: '100%',
    minWidth: '24px',
    minHeight: '24px',
    margin: '-4px 0',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  active: { color: 'var(--colorNeutralForeground1)', fontWeight: 600 },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

/** The node's finding in every case; with one case there is nothing to compare. */
export function NodeAcrossCases({ node }: { node: Node }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // The index into this list serves as the colour index too, so a case that moves up or down
  // changes its colour.
  const cases = ownCases(model);
  // None or one gives nothing; from two cases on, the active one is listed along with the rest.
  if (cases.length <= 1) return null;
  return (
    <div className={styles.list}>
      <div className={styles.heading}>
        <MutedText>This node across cases</MutedText>
      </div>
      <GrowingList
        count={cases.length}
        item={(i) => <CaseFinding node={node} caseId={cases[i].id} index={i} />}
      />
    </div>
  );
}

/** A case by its colour and name, with what is known of the node there. */
function CaseFinding({ node, caseId, index }: { node: Node; caseId: string; index: number }) {
  const styles = useStyles();
  const ink = useInk();
  const networkId = useCurrentNetworkId();
  // Selects a boolean and not the ID, so when the active case changes, this selector asks for a
  // new render just in the row that was active and the one that becomes it.
  const active = useModelStore((state) => state.activeCaseId === caseId);
  // The active row is tinted with its own case colour, mixed thinly into transparent. The others
  // get no background at all.
  return (
    <div
      className={styles.case}
      style={{ background: active ? tintColor(ink(paletteColor(index)), 'transparent', 8) : undefined }}
    >
      <AppTooltip content={`${caseId} — click to make active`} relationship="description">
        <button
          type="button"
          aria-current={active}
          className={mergeClasses(styles.name, active && styles.active)}
          onClick={() => useModelStore.getState().setActiveCase(caseId)}
        >
          <ColorSwatch index={index} />
          <span className={styles.cut}>{caseId}</span>
        </button>
      </AppTooltip>
      <ObservationCell
        node={node}
        caseId={caseId}
        networkId={networkId}
        title={`${node.name} in ${caseId}`}
      />
    </div>
  );
}
