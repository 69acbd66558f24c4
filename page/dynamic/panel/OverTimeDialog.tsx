import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  DialogTitle,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useDialogStyles } from '../../kit/blocks/useDialogStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { dbnResultCsv } from '../../model/dynamic/dbnResultCsv';
import { saveTextFile } from '../../model/files/saveFiles';
import { DynamicNetworkResults } from '../results/DynamicNetworkResults';

const useStyles = makeStyles({
  surface: { width: '1000px', maxWidth: '95vw', maxHeight: '90vh' },
  content: { maxHeight: 'calc(90vh - 120px)', overflow: 'auto' },
});

interface OverTimeDialogProps {
  model: Model;
  network: Network;
  result: DbnResult;
  view: DbnView;
  onClose(): void;
}

/** Shows what a dynamic network's calculation found at every step. */
export function OverTimeDialog({ model, network, result, view, onClose }: OverTimeDialogProps) {
  const dialog = useDialogStyles();
  const styles = useStyles();
  const fileName = `${network.name.replace(/[\\/:*?"<>|]+/g, '_')} over time.csv`;
  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={onClose}>
      <DialogSurface className={mergeClasses(dialog.surface, styles.surface)}>
        <DialogBody className={dialog.body}>
          <DialogTitle className={dialog.title}>{network.name} over time</DialogTitle>
          <DialogContent className={mergeClasses(dialog.content, styles.content)}>
            <DynamicNetworkResults model={model} network={network} result={result} view={view} />
          </DialogContent>
          <div className={dialog.actions}>
            <AppTooltip
              relationship="description"
              content="Save every variable over every step - data and forecast - as a CSV file: the observed value, mean, SD and 5-95 % quantiles (smoothed), the filtered mean and SD, a discrete variable's state probabilities, and the learned parameters below."
            >
              <Button onClick={() => saveTextFile(dbnResultCsv(model, network, result), fileName)}>
                Export CSV
              </Button>
            </AppTooltip>
            <Button onClick={onClose}>Close</Button>
          </div>
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}
