/*
 * Shows a node's distribution as a table, with a chooser for the result and buttons that copy it.
 * The card settles which node is meant, and the shown result then supplies the case, network and
 * step to the notes, the table and the copying alike. The table shows part of a long distribution,
 * while copying takes the whole of it, fetched from the engine where the result at hand was
 * grouped. Both copy functions report back through one status text beside the buttons.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { CopyRegular, DataHistogramRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Case, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { NodeResult } from '../../../common/document/resultTypes';
import { formatSignificant, formatStateLabel } from '../../../common/document/stateIntervals';
import { computationClass } from '../../calculation/routing/computationKinds';
import { fetchFullMarginal, fetchNodeSamples } from '../../engine/routes/analysisRoutes';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard, tsvCell } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { figureExactness, scaledBelow } from '../../model/cases/figureExactness';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { formatProbabilityWithPercent } from '../../widgets/charts/numberFormats';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { intervalRow, MARGINAL_PAGE_SIZES, marginalsTsv } from './marginalsTable';
import { noMarginalsText, ResultChooser } from './ResultChooser';
import { type ShownResult, useShownResult } from './useShownResult';

/**
 * The card is a size container, so the query in `intervals` has a pane's width to measure instead
 * of the window's. At 340px or less the text shrinks to 11px and the side padding of the cells
 * from 6px to 3px.
 */
const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    fontSize: '12px',
    lineHeight: '16px',
    containerType: 'inline-size',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  tools: { marginLeft: 'auto', display: 'flex', alignItems: 'center', gap: '4px' },
  table: { width: '100%', '& th, & td': { whiteSpace: 'nowrap' } },
  // All four columns are in sight in a pane of the usual width.
  intervals: {
    '& th, & td': { padding: '0 6px' },
    '@container (max-width: 340px)': { fontSize: '11px', '& th, & td': { padding: '0 3px' } },
  },
  more: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
});

/** The node's distribution as a table. */
export function MarginalsCard({ node: given }: { node?: Node }) {
  const networkId = useCurrentNetworkId();
  // With a node given, the selector returns undefined each time, so a change of selection does not
  // render the card again.
  const selected = useModelStore(({ model, selectedNodeId }) =>
    given ? undefined : networkById(model, networkId)?.nodes.find(({ id }) => id === selectedNodeId),
  );
  // A given node wins over the selected one. The key joins network and node, so another node
  // starts with an empty status and the first page of rows, also when two networks use the same
  // node ID.
  const node = given ?? selected;
  return node ? <NodeMarginals key={`${networkId} ${node.id}`} node={node} /> : null;
}

function NodeMarginals({ node }: { node: Node }) {
  const styles = useStyles();
  const [status, setStatus] = useState('');
  const shown = useShownResult(node);
  // Particles can be copied just when the case runs on particles and the step isn't dynamic.
  const { step, result, dataSet } = shown;
  const exact = useIsExact(node, shown);
  // False for a missing result as well as for an empty one. Both disable the copy buttons and put
  // an explaining text where the table would be.
  const hasValues = !!result?.resultValues.length;
  return (
    <div className={styles.card}>
      <div className={styles.head}>
        <ResultChooser shown={shown} />
        <span className={styles.tools}>
          {status && <MutedText>{status}</MutedText>}
          {isOnParticles(dataSet, shown.networkId) && !step.dynamic && (
            <CopyParticlesButton {...{ node, shown, exact }} disabled={!hasValues} onStatus={setStatus} />
          )}
          <IconButton
            name="Copy marginals"
            tip="Copy the marginals table (for .csv)"
            icon={<CopyRegular />}
            disabled={!hasValues}
            onClick={() => copyMarginals(node, shown, setStatus)}
          />
        </span>
      </div>
      {hasValues ? (
        <>
          <ResultNotes {...{ node, shown, exact }} />
          <MarginalsTable node={node} result={result} />
        </>
      ) : (
        <MutedText>{noMarginalsText(shown)}</MutedText>
      )}
    </div>
  );
}

/**
 * Looks up how one node was routed in a case's diagnostics. Each level may be absent, and the
 * answer is then undefined, so callers must allow for that.
 */
const routingOf = (dataSet: Case | undefined, networkId: string, nodeId: string) =>
  entryOf(entryOf(dataSet?.diagnostics, networkId)?.routing?.nodes, nodeId);

/** Whether the figures come from the node's law, not from particles. */
function useIsExact({ id }: Node, { networkId, dataSet, step, result }: ShownResult): boolean {
  const model = useModelStore((state) => state.model);
  // The evidence is tried in order: the result's own flag, then the routing of the node, then the
  // general judgement on its figures. The first that says exact settles it.
  if (result?.summaryStatistics?.exact) return true;
  // The routing belongs to a case and isn't consulted for a dynamic step, so without the flag
  // above such figures are not called exact.
  if (!dataSet || step.dynamic) return false;
  const kind = routingOf(dataSet, networkId, id)?.kind;
  if (kind && computationClass(kind) === 'exact') return true;
  // The state “unverified” counts as exact here; it is reached when neither the flag nor the
  // routing has settled the matter.
  return figureExactness(model, dataSet, networkId, id, result?.summaryStatistics).state === 'unverified';
}

interface ResultPartProps {
  node: Node;
  shown: ShownResult;
  exact: boolean;
}

function ResultNotes({ node, shown: { networkId, dataSet, step, result }, exact }: ResultPartProps) {
  // Left out for a dynamic step, as in `useIsExact`, so that the routing note doesn't appear
  // beside figures it doesn't describe.
  const routing = step.dynamic ? undefined : routingOf(dataSet, networkId, node.id);
  // An empty label falls back too, because of `||`. The text is shown for discretised routing
  // alone, with its first letter made a capital.
  const source = String(routing?.label || 'From a DD calculation (discretised)');
  // Present when the engine's values were grouped: how many there were, and into how many
  // intervals. Otherwise both are undefined and the note is left out.
  const { values, bins } = result?.compacted ?? {};
  const model = useModelStore((state) => state.model);
  // Changes the wording of the exact note and nothing else; if the figures aren't exact, it has no
  // effect.
  const isScaled =
    !!dataSet &&
    !!scaledBelow(figureExactness(model, dataSet, networkId, node.id, result?.summaryStatistics));
  return (
    <>
      {exact && (
        <MutedText>
          {isScaled
            ? 'These figures come from probabilities that were scaled to add up to 1, not from particles.'
            : "Exact: these figures come from the node's exact law, not from particles."}
        </MutedText>
      )}
      {routing?.kind === 'discretised' && (
        <MutedText>
          {source.charAt(0).toUpperCase() + source.slice(1)}: these figures are the source network’s DD
          marginal, not exact.
        </MutedText>
      )}
      {values !== undefined && bins !== undefined && (
        <MutedText>
          {values.toLocaleString('en-GB')} values, grouped into {bins.toLocaleString('en-GB')} intervals to
          keep the app quick; the statistics use every value, and Copy takes every value.
        </MutedText>
      )}
    </>
  );
}

/**
 * Cells show four significant digits and their tooltips eight, with a dash for a missing number.
 * Zero is a number and doesn't become a dash.
 */
const shortNumber = (value?: number) => (value === undefined ? '—' : formatSignificant(value, 4));
const longNumber = (value?: number) => (value === undefined ? '—' : formatSignificant(value, 8));

function MarginalsTable({ node, result: { resultValues } }: { node: Node; result: NodeResult }) {
  const styles = useStyles();
  const tableStyles = useTableStyles();
  // Grows by a page at each click. It stays as it is when another result of the same node is shown
  // in this table.
  const [limit, setLimit] = useState<number>(MARGINAL_PAGE_SIZES.first);
  const intervals = isContinuousNode(node);
  const integer = node.configuration.type === 'IntegerInterval';
  const total = resultValues.length;
  // Cutting the list here keeps a long distribution from filling the page with rows.
  const values = resultValues.slice(0, limit);
  // Zero or less once all rows are in sight, which hides the button. Say there are 250 values,
  // with 100 shown and pages of 100: the button offers 100, then 50, and then 250 − 300 gives −50
  // and it goes.
  const more = Math.min(MARGINAL_PAGE_SIZES.more, total - limit);
  // The order must match that of the cells below. All headings but the first are aligned right,
  // like the figures under them.
  const heads = intervals ? ['Interval', 'Mid point', 'Probability', 'Density'] : ['State', 'Probability'];
  return (
    <>
      <div className={tableStyles.frame}>
        <table
          ref={alignFigures}
          className={mergeClasses(tableStyles.table, styles.table, intervals && styles.intervals)}
        >
          <thead>
            <tr>
              {heads.map((head, i) => (
                <th key={head} scope="col" align={i ? 'right' : undefined}>
                  {head}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {values.map((value) => {
              // States have no width, so they have neither a middle nor a density, and those two
              // columns are left out for them. Row keys are the labels, which must therefore
              // differ within one result.
              const { middle, density } = intervals ? intervalRow(value, integer) : {};
              return (
                <tr key={value.label}>
                  <td>{intervals ? formatStateLabel(value.label, integer) : value.label}</td>
                  {intervals && (
                    <td align="right" title={longNumber(middle)}>
                      {shortNumber(middle)}
                    </td>
                  )}
                  <td align="right" title={formatProbabilityWithPercent(value.value)}>
                    {shortNumber(value.value)}
                  </td>
                  {intervals && (
                    <td align="right" title={longNumber(density)}>
                      {shortNumber(density)}
                    </td>
                  )}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      {more > 0 && (
        <div className={styles.more}>
          <MutedText>
            Showing the first {limit.toLocaleString('en-GB')} of {total.toLocaleString('en-GB')}{' '}
            {intervals ? 'intervals' : 'states'}; Copy takes them all.
          </MutedText>
          <Button size="small" onClick={() => setLimit(limit + MARGINAL_PAGE_SIZES.more)}>
            Show {more.toLocaleString('en-GB')} more
          </Button>
        </div>
      )}
    </>
  );
}

/** Copies the whole distribution; of a grouped one every value, which the engine holds. */
async function copyMarginals(
  node: Node,
  { networkId, caseId, result }: ShownResult,
  onStatus: (text: string) => void,
) {
  // Tells the text builder whether the rows are intervals and whether their bounds are whole
  // numbers, by the same tests as the table uses.
  const kind = { intervals: isContinuousNode(node), integer: node.configuration.type === 'IntegerInterval' };
  // An ungrouped result already holds every value, so nothing is fetched and no status is set.
  if (!result?.compacted) return void copyToClipboard(marginalsTsv(result?.resultValues ?? [], kind));
  // Read at the click, so the request goes out with the model of that moment.
  const { model } = useModelStore.getState();
  try {
    const values = await fetchFullMarginal(model, {
      node: node.id,
      network: networkId,
      dataSet: caseId,
    });
    // The count is reported just when the copying succeeded. It is the number of values fetched,
    // not that of the grouped rows in the table.
    if (await copyToClipboard(marginalsTsv(values, kind)))
      onStatus(`Copied ${values.length.toLocaleString('en-GB')} values`);
  } catch (error) {
    // A failed request ends as a text beside the buttons and isn't thrown further, as the click
    // handler doesn't wait for this function.
    onStatus((error as Error).message);
  }
}

interface CopyParticlesButtonProps extends ResultPartProps {
  disabled: boolean;
  onStatus(text: string): void;
}

function CopyParticlesButton({ node, shown, exact, disabled, onStatus }: CopyParticlesButtonProps) {
  const [copying, setCopying] = useState(false);
  const copy = async () => {
    // Disables the button while the request runs, so a second click can't start another one, and
    // clears the message of an earlier copy.
    setCopying(true);
    onStatus('');
    try {
      const { model } = useModelStore.getState();
      const request = { node: node.id, network: shown.networkId, dataSet: shown.caseId };
      const { count, samples } = await fetchNodeSamples(model, request);
      // Text goes through the cell formatter, as a sample may be a state's name; numbers are
      // written as they are.
      const values = samples.map((value) => (typeof value === 'string' ? tsvCell(value) : value));
      // Makes a single spreadsheet column: the node's name on top, or its ID if the name is empty,
      // and one sample to a line.
      if (await copyToClipboard([tsvCell(node.name || node.id), ...values].join('\n')))
        onStatus(
          `Copied ${count.toLocaleString('en-GB')} particles${exact ? " drawn from the node's exact law" : ''}`,
        );
    } catch (error) {
      console.warn('[copy samples]', error);
      // An error without a message still gets a text, or the status would stay empty and the
      // failure unseen.
      onStatus((error as Error).message || 'Copy particles failed');
    } finally {
      // Runs after success and failure alike; otherwise one failed request would leave the button
      // disabled.
      setCopying(false);
    }
  };
  return (
    <AppTooltip
      relationship="description"
      content={
        exact
          ? 'This node is exact: its marginals and statistics come from its exact law, not from particles. Copy particles draws them from that law, for pasting into a spreadsheet.'
          : "Copy this node's raw particle values (TRAVEX), for pasting into a spreadsheet"
      }
    >
      <Button
        size="small"
        icon={<DataHistogramRegular />}
        style={{ flexShrink: 0 }}
        disabled={disabled || copying}
        onClick={copy}
      >
        {copying ? 'Copying…' : 'Copy particles'}
      </Button>
    </AppTooltip>
  );
}
