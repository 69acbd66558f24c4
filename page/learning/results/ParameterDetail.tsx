/*
 * Shows one learned figure opened in full, with its distribution on top and the comparison across
 * groups beneath it. The chart input comes from the model in the store and the row's node; the
 * frame is derived from that input and the row, so both describe the same picture. Without an
 * input a short text takes the chart's place, while the comparison can still appear.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { ParameterDetailChart } from './ParameterDetailChart';
import { ParametersSideBySide } from './ParametersSideBySide';
import { parameterChartFrame } from './parameterChartRange';
import { type ParameterRow, parameterChartInput } from './parameterRows';

const useStyles = makeStyles({
  column: { display: 'flex', flexDirection: 'column', gap: '12px', padding: '8px 20px 16px' },
  caption: { fontWeight: 600 },
});

interface ParameterDetailProps {
  network: Network;
  row: ParameterRow;
  level: number;
  /** The same figure of all groups, this one too. */
  siblings: ParameterRow[];
}

/** A figure of the parameter table in full, beside those of the other groups. */
export function ParameterDetail({ network, row, level, siblings }: ParameterDetailProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { nodeId, name, median, lo, hi } = row;
  const input = parameterChartInput(model, network, nodeId);
  // Without an input there is nothing to frame; the empty value passes through, and the chart that
  // would use it is not rendered.
  const frame = input && parameterChartFrame(row, input);
  // The node is looked up for its prior expression alone; if it is not found, the chart simply
  // gets no prior.
  const node = network.nodes.find(({ id }) => id === nodeId);
  // A level of 0.95 becomes "95%"; rounding removes any floating-point remainder of the product.
  const percent = `${Math.round(100 * level)}%`;
  return (
    <div className={styles.column}>
      {input ? (
        <ParameterDetailChart
          input={input}
          prior={node?.configuration.table?.expressions?.[0]}
          overlay={{ median, ...(lo !== undefined && hi !== undefined && { band: [lo, hi] }) }}
          baseName={`${network.name} - ${name}`}
          frame={frame}
          level={percent}
        />
      ) : (
        <MutedText>No distribution to draw for this figure yet.</MutedText>
      )}
      {siblings.length > 1 && (
        <div>
          <div className={styles.caption}>Every group side by side ({percent} intervals)</div>
          <ParametersSideBySide rows={siblings} marked={name} />
        </div>
      )}
    </div>
  );
}
