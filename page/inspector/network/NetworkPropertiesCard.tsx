/*
 * Shows a network's name, ID, type, node count and place in the calculation order, with buttons to
 * open it or turn it into a causal one. The card reads the model from the store on each render and
 * passes the network down. The fields keep their own text while someone types, and write to the
 * store through its actions. The name is written at each keystroke, whereas the ID passes a check
 * and is handed over by the input hook's commit. A network that was fitted from another one also
 * gets a warning once its source no longer matches the stored key.
 */
import { Button, Field, Input, makeStyles } from '@fluentui/react-components';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import {
  identifierLengthWarning,
  nameLengthWarning,
  networkIdentifierProblem,
} from '../../../common/document/identifiers';
import { learningKindInfo, learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { constructSpecHash } from '../../engine/constructs/constructSpecHash';
import { PropertyRow } from '../../kit/blocks/PropertyRow';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { networkCalcOrder } from '../../rules/networks/networkCalcOrder';
import { useIdentifierInput } from '../node/NodeIdentityFields';

/** By the network's kind; older files have some that nothing makes any more. */
const NETWORK_TYPE_LABELS: Record<string, string> = {
  standard: 'Bayesian network',
  decision: 'Decision',
  causal: 'Causal',
  dynamic: 'Dynamic',
  compoundSum: 'Compound sum',
  parameterLearning: 'Parameter learning',
};

/**
 * The button row disappears when it has no children, so the card's 8px gap isn't added twice
 * around an empty row.
 */
const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '8px' },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: '6px', ':empty': { display: 'none' } },
  // Alone on its line, its text begins where the others do.
  plain: { ':first-child': { marginLeft: '-9px' } },
});

/** What a network is called, what sort it is, and its place in the model. */
export function NetworkPropertiesCard({ networkId }: { networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const inModel = useModelStore((state) => state.workspace === 'model');
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const network = networkById(model, networkId);
  // The hooks all stand above this return, since React needs the same hooks in the same order on
  // each render, also when the network is gone from the model.
  if (!network) return null;
  const { kind = 'standard' } = network;
  // A network that belongs to a construct takes its type label from there, and gets neither the
  // causal button nor the note on decision networks.
  const isLearning = !!constructOfNetwork(model, networkId);
  const { index, total } = networkCalcOrder(model, networkId);
  // The network is made active first, so that the network workspace comes up with this one in it.
  // The actions are read at the click, which spares the card a subscription.
  const open = () => {
    const { setActiveNetwork, setWorkspace } = useModelStore.getState();
    setActiveNetwork(networkId);
    setWorkspace('network');
  };
  return (
    <div className={styles.card}>
      <NetworkNameField key={networkId} network={network} />
      <NetworkIdEditor networkId={networkId} existingIds={model.networks.map(({ id }) => id)} />
      <div>
        <PropertyRow label="Type" value={typeLabel(model, network)} />
        <PropertyRow label="Nodes" value={String(network.nodes.length)} />
        <PropertyRow label="Calc order" value={`${index} of ${total}`} />
      </div>
      <OutdatedEstimates model={model} network={network} />
      <div className={styles.buttons}>
        {inModel && (
          <Button size="small" onClick={open}>
            Open network
          </Button>
        )}
        {isBuilding && !isLearning && kind === 'standard' && (
          <AppTooltip
            relationship="description"
            content="Make this a causal network: unlocks do() interventions, unmeasured common causes (confounders), back-door identifiability and the causal analyses. You can convert it back to a Bayesian network later."
          >
            <Button
              size="small"
              appearance="subtle"
              className={styles.plain}
              onClick={() => useModelStore.getState().setNetworkCausal(networkId, true)}
            >
              Convert to a causal network
            </Button>
          </AppTooltip>
        )}
      </div>
      {!isLearning && kind === 'decision' && (
        <MutedText>Specialised types will bring their own editor and results (coming soon).</MutedText>
      )}
    </div>
  );
}

/** A fitted model keeps the estimates of its day. */
function OutdatedEstimates({ model, network: { fittedFrom } }: { model: Model; network: Network }) {
  // Without `fittedFrom` the network wasn't fitted from another one, and without a construct its
  // source can no longer be compared; both end with no warning.
  const construct = fittedFrom && constructOfNetwork(model, fittedFrom.network);
  // The hash is worked out anew just when the construct is another object, so a construct must be
  // replaced and not changed in place for the warning to notice.
  const key = useMemo(() => construct && constructSpecHash(construct), [construct]);
  // An empty key covers both missing cases above, which is why `fittedFrom` can be taken as
  // present from here on.
  if (!key || key === fittedFrom!.key) return null;
  // Takes it that a network whose construct was found is itself still in the model.
  const { name } = networkById(model, fittedFrom!.network)!;
  return (
    <WarningText>
      Its numbers are out of date: the data or settings of {name} have changed since. “Add to my model” there
      makes a new one.
    </WarningText>
  );
}

/**
 * A construct decides the label before the network's own kind does. Without one, a missing kind
 * counts as standard and gives “Bayesian network”, and a kind that the table lacks gives an empty
 * text.
 */
function typeLabel(model: Model, { id, kind }: Network): string {
  const construct = constructOfNetwork(model, id);
  if (!construct) return NETWORK_TYPE_LABELS[kind ?? 'standard'] ?? '';
  const preset = learningPreset(construct);
  return `${learningKindInfo(construct.kind, preset).family} · ${learningKindTitle(construct.kind, preset)}`;
}

/** The network is renamed while the name is typed; all of it is one step to undo. */
function NetworkNameField({ network: { id, name } }: { network: Network }) {
  // A change of this tick sets the text back to the stored name, even during typing. The name is
  // left out of that effect's dependencies, as a trimmed name would otherwise replace what is
  // being typed.
  const historyTick = useModelStore((state) => state.historyTick);
  const [text, setText] = useState(name);
  // The model from before the first keystroke, and null while nobody is typing. It doubles as the
  // sign that an edit is under way.
  const before = useRef<Model>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store may trim what is still being typed
  useEffect(() => setText(name), [historyTick]);
  // During typing the field may differ from the store: if “Risk ” is stored as “Risk”, the space
  // must stay, or a second word could not be begun.
  useEffect(() => {
    // Renamed elsewhere.
    if (!before.current) setText(name);
  }, [name]);
  const rename = (typed: string) => {
    const { model, renameNetwork, squashUndoSince } = useModelStore.getState();
    // Must be taken before the rename, and is kept for the later keystrokes. Typing “abc” renames
    // three times, and each time the undo steps are squashed back to this same model.
    before.current ??= model;
    setText(typed);
    renameNetwork(id, typed);
    squashUndoSince(before.current);
  };
  // Clearing the ref renders nothing and runs no effect, so the stored name is put into the field
  // here. It is read from the store at that moment; if the network is gone, the last known name
  // stays.
  const leave = () => {
    before.current = null;
    setText(networkById(useModelStore.getState().model, id)?.name ?? name);
  };
  const warning = nameLengthWarning(text);
  return (
    <Field label="Name" validationState={warning ? 'warning' : 'none'} validationMessage={warning}>
      <Input
        size="small"
        style={{ minWidth: 0 }}
        value={text}
        onChange={(_, data) => rename(data.value)}
        onBlur={leave}
      />
    </Field>
  );
}

/**
 * The list of existing IDs holds this network's own as well, so the check is also given the
 * current ID to tell the two apart.
 */
function NetworkIdEditor({ networkId, existingIds }: { networkId: string; existingIds: string[] }) {
  const { text, problem, input } = useIdentifierInput({
    stored: networkId,
    problemOf: (typed) => networkIdentifierProblem(typed, existingIds, networkId),
    onCommit: (id) => useModelStore.getState().changeNetworkId(networkId, id),
  });
  // Length is a mere warning. A problem with the ID goes before it, in the colour and in the
  // message.
  const warning = identifierLengthWarning(text);
  return (
    <Field
      label="ID"
      validationState={problem ? 'error' : warning ? 'warning' : 'none'}
      validationMessage={problem || warning}
    >
      <Input {...input} />
    </Field>
  );
}
