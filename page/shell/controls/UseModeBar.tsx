/*
 * Gives a finished model the few controls needed to enter findings, look at the tables and
 * calculate. The bar holds no state of its own: the workspace, the table mode, the selection and
 * the active case live in the model store, and its buttons write there. Calculation goes through
 * the same command, tip and status dot as elsewhere, so its state reads alike in both places.
 * While mounted, the bar also registers the keys of the file commands.
 */
import { Button, Divider, makeStyles, ToggleButton } from '@fluentui/react-components';
import { CardUiRegular, DataBarVerticalRegular, PlayFilled, TableRegular } from '@fluentui/react-icons';
import type { Observation } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { useCalcButtonState } from '../../calculation/run/calcButtonState';
import { useCalculate } from '../../calculation/run/calculateCommand';
import { fileRows } from '../../commands/rows/fileRows';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { caseById } from '../../model/document/modelLookUps';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useCommandKeys } from '../../widgets/commands/useCommandKeys';
import { AutoCalcToggle } from './AutoCalcToggle';
import { CalculateTip } from './CalculateTip';
import { CaseStatusDot } from './CaseStatusDot';

const useStyles = makeStyles({
  bar: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    flexShrink: 0,
    padding: '6px 10px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  divider: { flexGrow: 0, height: '18px' },
  quiet: { color: 'var(--colorNeutralForeground3)' },
  hint: { marginLeft: 'auto', color: 'var(--colorNeutralForeground3)' },
  place: { position: 'relative', display: 'inline-flex' },
});

/** Findings are saved too: opening and saving have their keys also where no commands are. */
const FILE_COMMANDS = fileRows();

/**
 * The const assertion keeps each mode as the literal 'data' or 'results' instead of a plain
 * string, so it can be compared with the store's mode and passed to its setter with the types
 * checked.
 */
const TABLES = [
  {
    mode: 'data',
    label: 'Show data',
    tip: 'Show the data table (observations)',
    icon: <TableRegular />,
  },
  {
    mode: 'results',
    label: 'Show results',
    tip: 'Show the results table (calculated marginals)',
    icon: <DataBarVerticalRegular />,
  },
] as const;

/** Stands in place of the commands while a finished model is used. `hasData`: the workbench has the two tables. */
export function UseModeBar({ hasData }: { hasData: boolean }) {
  const styles = useStyles();
  // The list is built once when the module loads, so the hook gets the same array at each render.
  useCommandKeys(FILE_COMMANDS, { palette: false });
  const calculate = useCalculate();
  const disabled = useCalcButtonState((state) => state.disabled);
  // A table button needs this as well as its mode to appear pressed. The mode outlives a move to
  // the network, and would otherwise mark a table that isn't in view.
  const inData = useModelStore((state) => state.workspace === 'data');
  const dataTableMode = useModelStore((state) => state.dataTableMode);
  const selected = useModelStore((state) => state.selectedNodeIds);
  // Counts inside the selector and returns a number, so the bar renders again for this only when
  // the count changes, though each edit of the model runs it.
  const observed = useModelStore(({ model, activeCaseId }) => {
    // The rows that a learning network holds were not entered here.
    const learned = new Set(model.networks.filter(isLearningOwned).map(({ id }) => id));
    // An observation must pass all three tests. Of five, one set by a constant, one without
    // entries and one in a learning network drop out, which leaves 2.
    const isEntered = ({ constantName, entries, network }: Observation) =>
      !constantName && entries.length > 0 && !learned.has(network ?? '');
    // No active case, or an id that finds none, counts as 0.
    return caseById(model, activeCaseId)?.observations.filter(isEntered).length ?? 0;
  });
  const { setDataTableMode, setWorkspace, cycleNodeView } = useModelStore.getState();
  // Goes to the network first, since the nodes whose view changes are drawn there. The selection
  // is handed over as it is; when it is empty, the tip promises that all nodes are cycled.
  const showNextNodeView = () => {
    setWorkspace('network');
    cycleNodeView(selected);
  };
  return (
    <div className={styles.bar}>
      {hasData && (
        <>
          {TABLES.map(({ mode, label, tip, icon }) => (
            <AppTooltip key={mode} content={tip} relationship="description">
              <ToggleButton
                icon={icon}
                checked={inData && dataTableMode === mode}
                onClick={() => {
                  // The mode is set before the workspace. In the reverse order, listeners of the
                  // store would for a moment see the data workspace with the table chosen earlier.
                  setDataTableMode(mode);
                  setWorkspace('data');
                }}
              >
                {label}
              </ToggleButton>
            </AppTooltip>
          ))}
          <Divider vertical className={styles.divider} />
        </>
      )}
      <AppTooltip content="Nodes with entered data in the current case" relationship="description">
        <span className={styles.quiet}>{counted(observed, 'node')} with data</span>
      </AppTooltip>
      <AppTooltip
        content={`Node view — cycle ${selected.length ? 'selection' : 'all nodes'}: chart → data → name only`}
        relationship="description"
      >
        <Button appearance="primary" icon={<CardUiRegular />} onClick={showNextNodeView}>
          Node view
        </Button>
      </AppTooltip>
      <span className={styles.hint}>Observe nodes, then Calculate.</span>
      <Divider vertical className={styles.divider} />
      <span className={styles.place}>
        <AppTooltip content={<CalculateTip />} relationship="description">
          <Button
            appearance="primary"
            icon={<PlayFilled />}
            disabledFocusable={disabled}
            onClick={() => calculate()}
          >
            Calculate
          </Button>
        </AppTooltip>
        <CaseStatusDot top={2} right={2} size={9} />
      </span>
      <AutoCalcToggle size="medium" bordered />
    </div>
  );
}
