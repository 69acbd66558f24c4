/*
 * Lists the problems of the model under their networks, errors ahead of warnings, and draws the
 * tab head that carries their number. Both exported components read useModelProblems and keep no
 * state of their own. A click on a row leads through goTo into the model store, which is moved to
 * the network, then the node, then the form of its table. Fixes go the other way, out of the row
 * to applyFix or out of the head to applyProblemFixes.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ErrorCircleFilled, WarningRegular } from '@fluentui/react-icons';
import type { Node } from '../../../common/document/documentTypes';
import type { TableForm } from '../../../common/document/tableTypes';
import { counted } from '../../../common/text/countTexts';
import { applyFix, applyProblemFixes, keepsAll } from '../../calculation/problems/problemFixes';
import { useModelProblems } from '../../calculation/problems/useModelProblems';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { isPartitionedTable } from '../../model/tables/tableForm';
import type { ModelProblem } from '../../rules/problems/modelProblems';

const useStyles = makeStyles({
  tab: { padding: '8px 6px' },
  head: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '4px 8px',
    minHeight: '24px',
    padding: '0 6px 4px',
  },
  counts: { flex: '1 1 120px', color: 'var(--colorNeutralForeground3)' },
  network: {
    padding: '8px 6px 3px',
    color: 'var(--colorNeutralForeground3)',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
  },
  row: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-start',
    borderRadius: '4px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
  },
  problem: {
    display: 'flex',
    gap: '8px',
    width: '100%',
    minWidth: 0,
    padding: '5px 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  icon: { flexShrink: 0 },
  error: { color: 'var(--colorStatusDangerForeground1)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  text: { minWidth: 0, overflowWrap: 'anywhere' },
  node: { display: 'block', fontWeight: 600 },
  /** Below the words, in line with them. */
  fix: { minWidth: 0, maxWidth: 'calc(100% - 36px)', margin: '0 0 6px 30px', textAlign: 'left' },
  tabHead: { display: 'inline-flex', alignItems: 'center', gap: '4px' },
  // The colour tells the same; the number must not be cut.
  tabIcon: { '@container (250px <= width < 300px)': { display: 'none' } },
  // In a row of its own the tab would push everything below it down.
  tabText: { '@container (width < 250px)': { display: 'none' } },
  none: { padding: '4px 6px', color: 'var(--colorNeutralForeground3)' },
});

/** What is wrong with the model, with the ways to put it right. */
export function ProblemsTab() {
  const styles = useStyles();
  const { diagnostics, counts } = useModelProblems();
  // Both hooks stand above this return, so their order stays the same whether or not there are
  // problems.
  if (!diagnostics.length)
    return <p className={styles.none}>No problems — the model is ready to calculate.</p>;
  // Counts the problems that pass keepsAll. The button for all of them needs at least two: with 0
  // or 1 the head shows the counts alone.
  const fixable = diagnostics.filter(keepsAll).length;
  return (
    <div className={styles.tab}>
      <div className={styles.head}>
        <span className={styles.counts}>{countsText(counts)}</span>
        {fixable > 1 && (
          <AppTooltip
            content={`Apply every quick-fix that takes nothing away (${fixable})`}
            relationship="description"
          >
            <Button size="small" onClick={applyProblemFixes}>
              Fix all ({fixable})
            </Button>
          </AppTooltip>
        )}
      </div>
      {[...byNetwork(diagnostics)].map(([id, problems]) => (
        <section key={id} aria-label={problems[0].networkName}>
          <div className={styles.network}>{problems[0].networkName}</div>
          {problems.map((problem, i) => (
            <ProblemRow key={i} problem={problem} />
          ))}
        </section>
      ))}
    </div>
  );
}

/** The tab's name with the number of problems, in the colour of the worst. */
export function ProblemsTabHead() {
  const styles = useStyles();
  const { diagnostics, blocking } = useModelProblems();
  // Icon and colour both follow the blocking flag, while the number in the label covers errors and
  // warnings together.
  const Icon = blocking ? ErrorCircleFilled : WarningRegular;
  if (!diagnostics.length) return 'Problems';
  return (
    <AppTooltip content="Model validation problems" relationship="description">
      <span
        className={mergeClasses(styles.tabHead, blocking ? styles.error : styles.warning)}
        aria-label={`Problems (${diagnostics.length})`}
        role="img"
      >
        <Icon fontSize={14} className={styles.tabIcon} />
        <span className={styles.tabText}>Problems ({diagnostics.length})</span>
      </span>
    </AppTooltip>
  );
}

/**
 * The number of errors is shown even when it is 0; the other two parts drop out at 0. So { errors:
 * 1, warnings: 0 } reads "1 error · calculation is blocked until the errors are fixed".
 */
function countsText({ errors, warnings }: { errors: number; warnings: number }) {
  const parts = [
    counted(errors, 'error'),
    warnings && counted(warnings, 'warning'),
    errors && 'calculation is blocked until the errors are fixed',
  ];
  // A part whose count is 0 has become the number 0 through &&, and filter(Boolean) takes it out
  // before it could be printed.
  return parts.filter(Boolean).join(' · ');
}

/** Errors come first in each network. */
function byNetwork(problems: readonly ModelProblem[]): Map<string, ModelProblem[]> {
  // Making all groups up front keeps the networks in the order in which the problems first name
  // them, as a Map keeps the place of a key that is set again. With a warning in A followed by an
  // error in B, A still comes first; groups made during the passes below would put B ahead.
  const groups = new Map<string, ModelProblem[]>(problems.map(({ networkId }) => [networkId, []]));
  // Two passes over the same list put errors before warnings and keep the given order within each
  // severity. The key is sure to be there, since the groups were made from these very problems.
  // The tab reads problems[0] of each group, so a further severity would have to be added here
  // too.
  for (const severity of ['error', 'warning'])
    for (const problem of problems)
      if (problem.severity === severity) groups.get(problem.networkId)!.push(problem);
  return groups;
}

/**
 * Going to the problem and fixing it are two buttons side by side, because a button must not
 * contain another one. The severity serves directly as a key of the styles, so the style names
 * error and warning have to match its values.
 */
function ProblemRow({ problem }: { problem: ModelProblem }) {
  const styles = useStyles();
  const { severity, nodeName, message, fix } = problem;
  const Icon = severity === 'error' ? ErrorCircleFilled : WarningRegular;
  return (
    <div className={styles.row}>
      <AppTooltip content="Go to the problem" relationship="description">
        <button type="button" className={styles.problem} onClick={() => goTo(problem)}>
          <Icon fontSize={16} className={mergeClasses(styles.icon, styles[severity])} aria-label={severity} />
          <span className={styles.text}>
            {nodeName && <span className={styles.node}>{nodeName}</span>}
            {message}
          </span>
        </button>
      </AppTooltip>
      {fix && (
        <Button size="small" className={styles.fix} onClick={() => applyFix(fix)}>
          {fix.label}
        </Button>
      )}
    </div>
  );
}

/** Shows the node, with its table open where the problem lies in it. The table stays as it is defined. */
function goTo({ networkId, nodeId, target }: ModelProblem) {
  // Read at the moment of the click rather than through the hook, so the handler makes no row
  // render again when the store changes.
  const store = useModelStore.getState();
  store.setActiveNetwork(networkId);
  store.setWorkspace('network');
  // A problem of the network as a whole ends here, with the network shown and no node focused.
  if (!nodeId) return;
  store.focusNode(nodeId);
  // These two kinds of target lie in a formula and may come without a form; the form is then
  // worked out from the node.
  const isInFormula = target?.kind === 'expression' || target?.kind === 'partition';
  const node = nodeOf(networkById(store.model, networkId), nodeId);
  // A form named by the target wins. Otherwise a target of kind 'partition' on a node with a
  // partitioned table gives 'partitioned', and a node that is not found gives nothing, so the
  // table is left alone.
  const form = target?.form ?? (isInFormula && node && formulaForm(node));
  if (!form) return;
  // This is a toggle, so it is called only while the flag is off; calling it regardless would put
  // away a table that already floats.
  if (!store.nptFloating) store.toggleNptFloating();
  store.requestNptForm(nodeId, form);
}

/**
 * The partitioned form is tested first and so wins if a node should pass both tests. A node that
 * passes neither gives undefined, and goTo stops after focusing it.
 */
function formulaForm(node: Node): TableForm | undefined {
  if (isPartitionedTable(node)) return 'partitioned';
  return isExpressionTable(node) ? 'expression' : undefined;
}
