/*
 * Shows the calculation card of one network in a floating window, with a picker to move to
 * another. The store's diagnosticsDialogNetwork is both the open flag and the selection: null
 * closes the window, an id opens it on that network. The picker and the close handler write this
 * same field, so the window keeps no state of its own.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { CalculatorRegular } from '@fluentui/react-icons';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { NetworkCalcCardSwitch } from './NetworkCalculationCard';

const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '12px', fontSize: '12px', lineHeight: '16px' },
  line: { display: 'flex', alignItems: 'center', gap: '8px', '& > :last-child': { marginLeft: 'auto' } },
});

/** How any network of the model was calculated, and its settings. */
export function CalcSettingsDialog() {
  const styles = useStyles();
  const wanted = useModelStore((state) => state.diagnosticsDialogNetwork);
  const model = useModelStore((state) => state.model);
  // An id that no longer matches a network falls back to the first network. In a model without
  // networks this gives undefined, and nothing is rendered.
  const network = wanted === null ? undefined : (networkById(model, wanted) ?? model.networks[0]);
  // The setters are read without a subscription, since they are called and not displayed.
  const { setDiagnosticsDialogNetwork, setRoutingDialogNetwork } = useModelStore.getState();
  if (!network) return null;
  return (
    <FloatingWindow
      title="Calculation settings & diagnostics"
      icon={<CalculatorRegular />}
      initial={{ x: 200, y: 100, w: 460, h: 520 }}
      onClose={() => setDiagnosticsDialogNetwork(null)}
    >
      <div className={styles.page}>
        <div className={styles.line}>
          Network
          <NetworkPicker value={network.id} onChange={setDiagnosticsDialogNetwork} />
          <AppTooltip
            relationship="description"
            content="How the engine solved this network: the islands it solved exactly and by which route, the parts it sampled, the readers, the fed inputs, and every routing decision in order"
          >
            <Button size="small" onClick={() => setRoutingDialogNetwork(network.id)}>
              Routing
            </Button>
          </AppTooltip>
        </div>
        <NetworkCalcCardSwitch networkId={network.id} />
      </div>
    </FloatingWindow>
  );
}
