/*
 * Lets the user manage the checks on typed values for all networks at once: set a common reference
 * case, derive bounds by a calculation, switch enforcement on or off, and see or clear what each
 * network has. What is shown comes from the store through hooks, and the buttons call actions of
 * the same store. Only the case picked as the basis for deriving is local to the page. Deriving
 * runs asynchronously and ends in a notice, whether it succeeds or not.
 */
import { Button, Checkbox, mergeClasses, Spinner } from '@fluentui/react-components';
import { DeleteRegular, WarningRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { counted } from '../../../common/text/countTexts';
import { dateTimeText } from '../../../common/text/dateTexts';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { referenceCaseId } from '../../rules/entries/valueBounds';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { CaseChoice } from './CaseChoice';
import { areBoundsStale, calibrateEntryBounds } from './calibrateEntryBounds';
import { useValidationStyles } from './useValidationStyles';

/**
 * For event handlers only: it reads the store at the moment of the call and does not make a
 * component render again. What is displayed must go through the hook.
 */
const store = useModelStore.getState;

/** What typed values of all networks are checked against. */
export function ModelValidationView() {
  const styles = useValidationStyles();
  const calibrating = useModelStore((state) => state.calibrating);
  // The empty string means that no case is picked, and the bounds are then derived from no data.
  const [picked, setPicked] = useState('');
  // A case that is gone is no choice any more.
  const basisCase = useModelStore(({ model }) => (picked && caseById(model, picked) ? picked : ''));
  // The first choice is always given an empty value, because it acts on all networks at once and
  // does not show a state; each network may have a reference of its own. The second one shows
  // basisCase and not picked, so that the button and the display agree after a case is removed.
  return (
    <div className={styles.page}>
      <span className={styles.muted}>
        Data validation catches typos and unit slips. A value typed as evidence is compared with what the{' '}
        <b>reference case</b> expects for that node: the case that holds the model's credible starting state,
        with its observed constants and baseline evidence. A value far outside it (more than twice the
        half-width of its 90% range beyond that range) is kept and marked for checking; nothing is blocked for
        it. Values outside a node's <b>fixed</b> range (its bins, or the bounds of a bounded expression) are
        always blocked, because no engine can represent them.
      </span>
      <div className={styles.line}>
        Reference case for every network:
        <CaseChoice
          label="Reference case for every network"
          placeholder="Choose a case"
          value=""
          onChange={(caseId) => store().setEntryReferenceCase(caseId)}
        />
        <span className={styles.muted}>Each network's own choice is in its Data validation window.</span>
      </div>
      <span className={styles.muted}>
        Until the reference case is calculated, the check falls back to bounds inferred by one calculation of
        the model (from no data, or from a case's data), as loosely: a value further outside them than their
        own width.
      </span>
      <div className={styles.line}>
        Derive from:
        <CaseChoice
          label="Derive from"
          none="No data (widest range)"
          marksActive
          value={basisCase}
          onChange={setPicked}
        />
        <Button
          size="small"
          appearance="primary"
          icon={calibrating ? <Spinner size="extra-tiny" /> : undefined}
          disabledFocusable={calibrating}
          onClick={() => deriveBounds(basisCase)}
        >
          Derive bounds for all networks
        </Button>
      </div>
      <div className={mergeClasses(styles.line, styles.divided)}>
        Enforce bounds on data entry, per network
        <span className={styles.end}>
          <Button size="small" onClick={() => store().setEntryValidationEnabledAll(true)}>
            Enforce all
          </Button>
          <Button size="small" onClick={() => store().setEntryValidationEnabledAll(false)}>
            Enforce none
          </Button>
        </span>
      </div>
      <NetworksTable />
      <span className={styles.muted}>
        To see the individual node ranges for a network, open it and use <b>Data validation</b> on the Network
        or Data tab.
      </span>
    </div>
  );
}

/**
 * Turns the picked case into the two arguments of the calculation: a case id goes along with
 * 'current', while an empty string becomes 'none' and no id. The outcome is read from the result's
 * ok, and both outcomes are reported.
 */
async function deriveBounds(basisCase: string) {
  const { ok, count, networks, error } = await calibrateEntryBounds(
    basisCase ? 'current' : 'none',
    basisCase || undefined,
  );
  const { showNotice } = store();
  // Names the basis in the success notice, for example: case "Trial", or no data.
  const basis = basisCase ? `case "${basisCase}"` : 'no data';
  if (ok)
    showNotice(
      'Bounds inferred',
      `Inferred data-entry bounds for ${counted(count, 'node')} across ${counted(networks, 'network')} (${basis}).`,
    );
  else showNotice('Could not infer bounds', error || 'The inference run did not complete.');
}

/**
 * Lists the networks in the order of the model. The line for an empty model spans six columns and
 * has to change with the number of headings.
 */
function NetworksTable() {
  const styles = useValidationStyles();
  const table = useTableStyles();
  const networks = useModelStore(({ model }) => model.networks);
  return (
    <div className={mergeClasses(table.frame, styles.box)}>
      <table className={mergeClasses(table.table, table.hover, styles.table)}>
        <thead className={styles.head}>
          <tr>
            <th scope="col">Network</th>
            <th scope="col" style={{ width: 90, textAlign: 'center' }}>
              Enforce
            </th>
            <th scope="col" align="right">
              Bounded
            </th>
            <th scope="col">Reference case</th>
            <th scope="col">Derived</th>
            <th aria-label="Actions" />
          </tr>
        </thead>
        <tbody>
          {networks.map((network) => (
            <NetworkRow key={network.id} network={network} />
          ))}
          {!networks.length && (
            <tr>
              <td colSpan={6}>No networks.</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}

/**
 * One network's line. The switch and the clear button act on this network only, by its id.
 */
function NetworkRow({ network }: { network: Network }) {
  const styles = useValidationStyles();
  // Worked out from the model and the network together, so the row follows a change in either.
  // Without a reference case a dash is shown.
  const reference = useModelStore(({ model }) => referenceCaseId(model, network));
  // Only continuous nodes enter the two counts, so "3 / 5" means that three of five such nodes
  // have bounds.
  const numeric = network.nodes.filter(isContinuousNode);
  // A count of 0 also disables the button for clearing, as there is nothing to remove.
  const bounded = numeric.filter(({ entryBounds }) => entryBounds).length;
  // Enforcement counts as on unless it was switched off explicitly: a network without any
  // validation settings shows a ticked box. The new value is compared with true because a Fluent
  // checkbox can also report "mixed".
  return (
    <tr>
      <td>{network.name}</td>
      <td style={{ textAlign: 'center' }}>
        <Checkbox
          aria-label={`Enforce bounds in ${network.name}`}
          checked={network.entryValidation?.enabled !== false}
          onChange={(_, { checked }) => store().setEntryValidationEnabled(network.id, checked === true)}
        />
      </td>
      <td align="right">
        {bounded}
        <span className={styles.muted}> / {numeric.length}</span>
      </td>
      <td>{reference ?? '—'}</td>
      <td>
        <DerivedCell network={network} />
      </td>
      <td align="right">
        <IconButton
          tip={`Clear bounds in ${network.name}`}
          icon={<DeleteRegular />}
          disabledFocusable={!bounded}
          onClick={() => clearBounds(network)}
        />
      </td>
    </tr>
  );
}

function DerivedCell({ network }: { network: Network }) {
  const styles = useValidationStyles();
  // A network without validation settings is read as an empty record, which leads to "not derived"
  // below.
  const { calibratedAt, basis, basisCase } = network.entryValidation ?? {};
  if (!calibratedAt) return <span className={styles.muted}>not derived</span>;
  // The case is named only if the basis is 'current' and an id was stored with it; otherwise the
  // text says "no data". The warning about a changed network is added beside the date and does not
  // replace it.
  return (
    <span className={styles.mark}>
      {dateTimeText(calibratedAt)} ·
      {basis === 'current' && basisCase ? (
        <>
          <CaseSwatch caseId={basisCase} />
          {basisCase}
        </>
      ) : (
        ' no data'
      )}
      {areBoundsStale(network) && (
        <AppTooltip content="This network changed since its bounds were derived — re-derive to refresh.">
          <WarningRegular className={styles.icon} role="img" />
        </AppTooltip>
      )}
    </span>
  );
}

/**
 * Asks before it clears, since bounds set by hand go together with the inferred ones. The name is
 * used in the question only; the store is given the id.
 */
async function clearBounds({ id, name }: Network) {
  const agreed = await store().askConfirm('Clear inferred bounds?', {
    message: `Remove all inferred and manual data-entry bounds in "${name}"? Structural ranges (fixed bins / bounded expressions) are unaffected.`,
    confirmLabel: 'Clear',
    danger: true,
  });
  // Any answer but agreement leaves the bounds as they are.
  if (agreed) store().clearEntryBounds(id);
}
