/*
 * Offers one button for each link change that the expression calls for, above a fixed note on how
 * time is written in expressions. The fixes are worked out from the network and the expression on
 * each render, so the list follows both. A click sends the parent's lags to the model store, which
 * is the only thing changed here; the expression itself stays as it is.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { InfoRegular, LinkRegular } from '@fluentui/react-icons';
import type { Network } from '../../../common/document/documentTypes';
import { reachesWithinStep } from '../../model/dynamic/lagRules';
import { tellOfEarlierStep } from '../../model/networkEdits/parentLinks';
import { useModelStore } from '../../model/store/modelStore';
import { type LagFix, lagFixes } from './lagFixes';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '6px' },
  fix: { justifyContent: 'flex-start', maxWidth: '100%', textAlign: 'start', whiteSpace: 'normal' },
  note: {
    display: 'flex',
    gap: '6px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  icon: { flexShrink: 0, fontSize: '16px' },
});

interface LagFixPanelProps {
  /**
   * Supplies the links for the loop check and the id under which the change is stored, so it must
   * be the network that holds the node.
   */
  network: Network;
  nodeId: string;
  /**
   * The text as it stands now; the fixes are derived from it and not remembered.
   */
  expr: string;
}

/** Repairs the links of a dynamic node to what its expression reads. */
export function LagFixPanel({ network, nodeId, expr }: LagFixPanelProps) {
  const styles = useStyles();
  const setLinkLags = useModelStore((state) => state.setLinkLags);
  // `add` is only examined for a read within the same step (lag 0), whereas `lags` is the list
  // handed to the store.
  const apply = ({ parent, lags, add }: LagFix) => {
    // A link that would close a loop within the step reads the step before, as one drawn by hand does.
    const closesLoop = add.includes(0) && reachesWithinStep(network.links, parent, nodeId);
    // For example, `add` [0] with `lags` [0] is stored as [1] when the link would close a loop,
    // and as [0] when it would not.
    setLinkLags(parent, nodeId, closesLoop && lags.length === 1 ? [1] : lags, network.id);
    if (closesLoop) tellOfEarlierStep(false);
  };
  // Buttons are keyed by parent, so `lagFixes` must give no more than one fix for a parent.
  return (
    <div className={styles.panel}>
      {lagFixes(network, nodeId, expr).map((fix) => (
        <Button
          key={fix.parent}
          size="small"
          className={styles.fix}
          icon={<LinkRegular />}
          onClick={() => apply(fix)}
        >
          {fix.text}
        </Button>
      ))}
      <div className={styles.note}>
        <InfoRegular className={styles.icon} aria-hidden />
        <span>
          In a dynamic network an expression names other nodes by their id (shown on each node's card) and can
          read only the node's parents. <b>Previous(x)</b> is x at the step before, <b>Previous(x, k)</b> k
          steps before: the link from x must read that step (its t−1 badge; the link's menu ticks every step
          it reads - now, earlier, or a span such as t−1…t−12), and at the first step the node's first-step
          expression is used instead. <b>t</b> is the step's time from the time column, <b>dt</b> the time
          since the step before. <b>Indicator(x, "state")</b> is 1 when x is in that state, else 0. These are
          under the clock button beside ƒx, with the reads this node's links allow.
        </span>
      </div>
    </div>
  );
}
