/*
 * Offers the forms that refine a comparison: the node that answers in each network, the prior
 * probabilities, and the conclusion each network puts forward. They keep no state; each reads its
 * current choices from the question and reports an edit through onChange. ForEachNetwork lays out
 * one labelled field per network, and StateNodePicker serves both the averaged answer and the
 * conclusions. A map or list that holds choices for several networks is rebuilt around the edited
 * one, so the others survive.
 */
import { Dropdown, makeStyles, Option, Switch } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { Chooser } from '../blocks/Choosers';
import { DecimalInput } from '../blocks/DecimalInput';
import { NodePicker } from '../pickers/NodePicker';
import type { ModelComparisonSettings } from './comparisonSettings';
import { type FactQuestion, priorOf } from './factQuestion';

const useStyles = makeStyles({
  each: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(240px, 1fr))', gap: '8px 16px' },
  switch: {
    alignSelf: 'flex-start',
    marginLeft: '-8px',
    '& .fui-Switch__label': { fontSize: '12px', lineHeight: '16px' },
  },
});

interface FactChoicesProps {
  question: FactQuestion;
  networks: readonly Network[];
  disabled: boolean;
  /**
   * Receives only the settings an edit touches, such as { priorsOn: true }. Whoever handles it has
   * to merge them into the rest and not replace the whole set.
   */
  onChange(settings: ModelComparisonSettings): void;
}

/**
 * Takes a function as its child and calls it once per network, so every form shares the same grid
 * and labels. A network without a name is labelled by its id.
 */
function ForEachNetwork({
  networks,
  children,
}: {
  networks: readonly Network[];
  children(network: Network): ReactNode;
}) {
  return (
    <div className={useStyles().each}>
      {networks.map((network) => (
        <Chooser key={network.id} label={network.name || network.id}>
          {children(network)}
        </Chooser>
      ))}
    </div>
  );
}

interface StateNodePickerProps {
  network: Network;
  nodeId?: string;
  disabled: boolean;
  onPick(nodeId: string): void;
}

function StateNodePicker({ network, nodeId, disabled, onPick }: StateNodePickerProps) {
  // Drops nodes whose list of states is absent as well as those where it is empty, because both
  // the averaged answer and a conclusion are about states.
  const nodes = network.nodes.filter(({ configuration }) => configuration.states?.length);
  if (!nodes.length) return <MutedText>It has no node with states.</MutedText>;
  return (
    <NodePicker
      eligible={nodes.map((n) => ({ n, netId: network.id }))}
      selected={new Set(nodeId ? [nodeId] : [])}
      entryKey={({ n }) => n.id}
      disabled={disabled}
      onPick={onPick}
    />
  );
}

/** The node of each network that answers the question. */
export function AveragedNodes({ question, networks, disabled, onChange }: FactChoicesProps) {
  // May be undefined before the first pick. Spreading undefined adds nothing, so that pick simply
  // starts the map.
  const { average } = question;
  return (
    <ForEachNetwork networks={networks}>
      {(network) => (
        <StateNodePicker
          {...{ network, disabled }}
          nodeId={entryOf(average, network.id)}
          onPick={(node) => onChange({ average: { ...average, [network.id]: node } })}
        />
      )}
    </ForEachNetwork>
  );
}

/** What the user believes of the networks before the observations. */
export function FactPriors({ question, networks, disabled, onChange }: FactChoicesProps) {
  const styles = useStyles();
  // Switching the priors off changes only `priorsOn`. The list of numbers stays in the settings
  // and is there again when the switch is turned back on.
  const { priorsOn = false, priors = [] } = question;
  // Adds up the networks passed in, not the stored list, so a stored prior of a network that is
  // not among them does not distort the shares. The sum uses the full numbers; only the input
  // rounds to four digits, showing 1/3 as 0.3333. A commit first filters out the network's old
  // entry and then appends the new one, which keeps one entry per network.
  const sum = networks.reduce((all, { id }) => all + priorOf(question, id), 0);
  // Tells whether the numbers are relative weights. For 8 and 2 the sum is 10, so 80% and 20%
  // appear beside the inputs; for 0.8 and 0.2 nothing is added. The tolerance absorbs
  // floating-point error: 0.7 + 0.2 + 0.1 gives 0.9999999999999999, not 1.
  const isScaled = Math.abs(sum - 1) > 1e-9;
  return (
    <>
      <Switch
        className={styles.switch}
        label={priorsOn ? 'Your prior probabilities' : 'Equal prior probabilities'}
        checked={priorsOn}
        disabled={disabled}
        onChange={(_, { checked }) => onChange({ priorsOn: checked })}
      />
      {priorsOn && (
        <ForEachNetwork networks={networks}>
          {(network) => (
            <>
              <DecimalInput
                value={Number(priorOf(question, network.id).toPrecision(4))}
                ok={(value) => value > 0}
                disabled={disabled}
                ariaLabel={`Prior probability of ${network.name}`}
                onCommit={(value) =>
                  onChange({
                    priors: [
                      ...priors.filter((prior) => prior.network !== network.id),
                      { network: network.id, value },
                    ],
                  })
                }
              />
              {isScaled && (
                <MutedText>{formatProbabilityAsPercent(priorOf(question, network.id) / sum)}</MutedText>
              )}
            </>
          )}
        </ForEachNetwork>
      )}
    </>
  );
}

/** The conclusion that each network puts forward. */
export function OwnConclusions({ question, networks, disabled, onChange }: FactChoicesProps) {
  const styles = useStyles();
  const { condition = false, assertions = {} } = question;
  // Node and state are stored as one entry, so picking a node replaces both. The state chosen for
  // an earlier node is not carried over, as the new node may have no such state.
  const conclude = (network: string, node: string, state: string) =>
    onChange({ assertions: { ...assertions, [network]: { node, state } } });
  return (
    <>
      <AppTooltip
        content="Scores each network on the observations as if its conclusion - a state of one of its own nodes - were known, beside its plausibility. Granting a conclusion removes the network’s own doubt about it, so this is not a weight: it shows how far the observations move each network towards its own conclusion."
        relationship="description"
      >
        <Switch
          className={styles.switch}
          label="Also score each network given its own conclusion"
          checked={condition}
          disabled={disabled}
          onChange={(_, { checked }) => onChange({ condition: checked })}
        />
      </AppTooltip>
      {condition && (
        <>
          <ForEachNetwork networks={networks}>
            {(network) => {
              // A network with no conclusion yet has no entry; the empty object lets the
              // destructuring fall back to its defaults.
              const { node = '', state = '' } = entryOf(assertions, network.id) ?? {};
              // Undefined until a node is chosen, and also when the chosen node is no longer in
              // the network. The state list is then not drawn, so a state can only be picked for a
              // node that exists.
              const states = network.nodes.find(({ id }) => id === node)?.configuration.states;
              return (
                <>
                  <StateNodePicker
                    {...{ network, disabled }}
                    nodeId={node}
                    onPick={(picked) => conclude(network.id, picked, '')}
                  />
                  {states && (
                    <Dropdown
                      size="small"
                      style={{ minWidth: 120 }}
                      aria-label={`Conclusion of ${network.name}`}
                      placeholder="which state?"
                      disabled={disabled}
                      value={state}
                      selectedOptions={state ? [state] : []}
                      onOptionSelect={(_, { optionValue }) =>
                        optionValue && conclude(network.id, node, optionValue)
                      }
                    >
                      {states.map((each) => (
                        <Option key={each} value={each}>
                          {each}
                        </Option>
                      ))}
                    </Dropdown>
                  )}
                </>
              );
            }}
          </ForEachNetwork>
          <MutedText>A network without a conclusion is left out of this diagnostic.</MutedText>
        </>
      )}
    </>
  );
}
