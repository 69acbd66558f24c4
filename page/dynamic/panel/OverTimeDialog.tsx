/*
 * Wraps one dynamic network's over-time results in a wide modal with two actions, a CSV export and
 * Close. The chosen view is handed on to the results below, but the export is built from model,
 * network and result alone, so the file's contents don't depend on the view that is open.
 */
import { Button } from '@fluentui/react-components';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { dbnResultCsv } from '../../model/dynamic/dbnResultCsv';
import { saveTextFile } from '../../model/files/saveFiles';
import { DynamicNetworkResults } from '../results/DynamicNetworkResults';

interface OverTimeDialogProps {
  model: Model;
  network: Network;
  result: DbnResult;
  view: DbnView;
  onClose(): void;
}

/** Shows what a dynamic network's calculation found at every step. */
export function OverTimeDialog({ model, network, result, view, onClose }: OverTimeDialogProps) {
  // Each run of characters that Windows refuses in file names becomes one underscore: a network
  // named "A/B: sales" is saved as "A_B_ sales over time.csv". The dialog's title keeps the name
  // as it was typed.
  const fileName = `${network.name.replace(/[\\/:*?"<>|]+/g, '_')} over time.csv`;
  return (
    <ModalFrame
      title={`${network.name} over time`}
      width={1000}
      onClose={onClose}
      actions={
        <>
          <AppTooltip
            relationship="description"
            content="Save every variable over every step - data and forecast - as a CSV file: the observed value, mean, SD and 5-95 % quantiles (smoothed), the filtered mean and SD, a discrete variable's state probabilities, and the learned parameters below."
          >
            <Button onClick={() => saveTextFile(dbnResultCsv(model, network, result), fileName)}>
              Export CSV
            </Button>
          </AppTooltip>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      <DynamicNetworkResults model={model} network={network} result={result} view={view} />
    </ModalFrame>
  );
}
