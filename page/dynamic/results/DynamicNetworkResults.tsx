/*
 * Lays out the results of a dynamic network from top to bottom: a note on what the bands rest on,
 * the learned parameters, the choice of variables, an overlay, one chart per chosen variable, and
 * the model checks. `answerOverTime` turns the result into variables and step labels once, and the
 * parts below share that object. Which variables are charted is kept in the network's own
 * settings, so a choice goes to the store and comes back through the `network` prop.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { numberFormatter } from '../../engine/figures/figureTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { useModelStore } from '../../model/store/modelStore';
import { LearnedParametersTable } from './LearnedParametersTable';
import { ModelChecksSection } from './ModelChecksSection';
import { VariableChoice } from './VariableChoice';
import { VariableOverTimeChart } from './VariableOverTimeChart';
import { VariablesOverlay } from './VariablesOverlay';
import { answerOverTime } from './variablesOverTime';

const useStyles = makeStyles({
  view: { display: 'flex', flexDirection: 'column', gap: '16px', fontSize: '12px', lineHeight: '16px' },
  choice: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px 10px' },
});

interface DynamicNetworkResultsProps {
  model: Model;
  network: Network;
  result: DbnResult;
  view: DbnView;
}

/** Everything that a dynamic network's calculation found, over all its steps. */
export function DynamicNetworkResults({ model, network, result, view }: DynamicNetworkResultsProps) {
  const styles = useStyles();
  // Recomputed when the model, the network or the result is another object, so switching the view
  // or redrawing for another reason reuses the last answer.
  const over = useMemo(() => answerOverTime(model, network, result), [model, network, result]);
  const { variables, labels } = over;
  const ids = variables.map(({ node }) => node.id);
  // Undefined means that every variable is shown, an empty list that none is. The two must stay
  // apart, as the All and None buttons store exactly these values.
  const stored = network.dbn?.overTimeNodes;
  // Filtering the current ids keeps their order and ignores stored ids that no longer exist: with
  // variables a, b, c and a stored list of c, a, x, the charts are a and c.
  const shownIds = ids.filter((id) => !stored || stored.includes(id));
  const { parameters = {} } = result;
  // Ticking every variable is stored as undefined, not as a full list, so a variable added to the
  // network later is shown as well. A stored list would leave it out until someone ticks it.
  const store = (overTimeNodes: string[] | undefined) =>
    useModelStore.getState().setDbnSettings(network.id, { overTimeNodes });
  return (
    <div className={styles.view}>
      {network.dbn?.tableId ? (
        <BandsNote view={view} result={result} />
      ) : (
        <div>Without a time table all steps are a forecast.</div>
      )}
      {Object.keys(parameters).length > 0 && (
        <LearnedParametersTable network={network} parameters={parameters} />
      )}
      {variables.length > 1 && (
        <div className={styles.choice}>
          <VariableChoice
            label={`Variables shown: ${shownIds.length} of ${ids.length}`}
            variables={variables.map(({ node, name }) => ({ id: node.id, name }))}
            chosen={shownIds}
            onChange={(chosen) => store(chosen.length === ids.length ? undefined : chosen)}
            actions={
              <>
                <Button size="small" onClick={() => store(undefined)}>
                  All
                </Button>
                <Button size="small" onClick={() => store([])}>
                  None
                </Button>
              </>
            }
          />
          {shownIds.length < ids.length && (
            <MutedText>The others are calculated; they are only not charted here.</MutedText>
          )}
        </div>
      )}
      <VariablesOverlay network={network} over={over} view={view} />
      {variables
        .filter(({ node }) => shownIds.includes(node.id))
        .map((variable) => (
          <VariableOverTimeChart
            key={variable.node.id}
            networkName={network.name}
            variable={variable}
            over={over}
            result={result}
            view={view}
          />
        ))}
      <ModelChecksSection network={network} result={result} labels={labels} shownIds={shownIds} />
    </div>
  );
}

/**
 * Says what the drawn answers are conditioned on, and adds the log evidence if it is a finite
 * number. Its formatter is scaled by the size of the value, with 1 standing in for 0, so an
 * evidence of -152 is formatted at the scale of 152.
 */
function BandsNote({ view, result: { logEvidence, nodes = {} } }: { view: DbnView; result: DbnResult }) {
  const series = Object.values(nodes);
  // One node with filtered bands is enough for the note to speak of bands in the filtered view.
  const hasFilteredBands = series.some(({ filteredBands }) => filteredBands);
  // A single node with a mean makes the text say "Bands"; if no node has one, it says
  // "Probabilities". The remark that no filtered bands are drawn is therefore kept to results with
  // means, since probabilities have no bands to miss.
  const what = series.some(({ mean }) => mean) ? 'Bands' : 'Probabilities';
  return (
    <div>
      {view === 'smoothed'
        ? `${what} given all the data (smoothed).`
        : hasFilteredBands || what !== 'Bands'
          ? `${what} given the data up to each step (filtered).`
          : 'The mean given the data up to each step (filtered). The engine reports no filtered bands, so none are drawn.'}
      {isFiniteNumber(logEvidence) && (
        <AppTooltip
          relationship="description"
          content="The log probability of the time table under the network - for comparing dynamic networks fitted to the same data."
        >
          <span> · log P(data) {numberFormatter(Math.abs(logEvidence) || 1)(logEvidence)}</span>
        </AppTooltip>
      )}
    </div>
  );
}
