/*
 * Renders the controls with which a sensitivity analysis is set up, and the lines that say how it
 * stands. All components read one shared `SensitivityState` and keep nothing themselves: a choice
 * goes out through `move` or `change`, and the new state comes back as props. The scope decides
 * which networks can hold the target, the target network decides which nodes are offered, and the
 * cases are chosen apart from both. The status text goes through the same state in a fixed order,
 * in which the first reason that applies wins.
 */
import { Radio, RadioGroup, Switch, ToggleButton } from '@fluentui/react-components';
import { engineTitle } from '../../../common/document/engineChoice';
import { MISSING_NETWORK_PARTICLES_TEXT } from '../../calculation/results/resultLines';
import { SAVED_RESULTS_NOTE } from '../../kit/blocks/AnalysisRunBar';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { ownCases, userNetworks } from '../../model/networks/ownedNetworks';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { Chooser, StatusLine } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { overTimeNote, WHOLE_MODEL } from '../particles/particleScope';
import { CasePicker } from '../pickers/CasePicker';
import { NodeCombobox } from '../pickers/NodeCombobox';
import { describeParticleRecalc } from '../run/analysisRunStatus';
import { homeInScope, refusalOf } from './sensitivityCandidates';
import type { SensitivityState } from './useSensitivityState';

interface StateProps {
  state: SensitivityState;
}

/** The networks, the cases and the target that the analysis reads. */
export function SensitivityChoosers({ state }: StateProps) {
  const { choices, move, candidates, fixed } = state;
  const { scope, targets } = candidates;
  const { wholeModel, joinedNetIds, netById } = scope;
  // May be undefined when the scope doesn't know the target network; the texts for an empty target
  // list allow for that.
  const home = netById.get(choices.targetNetwork);
  return (
    <>
      <ScopeChooser state={state} />
      <CaseChooser state={state} />
      <Chooser label="Target">
        {wholeModel && (
          <NetworkPicker
            ariaLabel="Target network"
            value={choices.targetNetwork}
            onChange={(targetNetwork) => move({ targetNetwork })}
            options={[...joinedNetIds].flatMap((id) => netById.get(id) ?? [])}
            disabled={fixed}
          />
        )}
        {targets.length ? (
          <NodeCombobox
            eligible={targets}
            value={choices.target && scope.keyOf(choices.targetNetwork, choices.target)}
            // An emptied field keeps the target until another is picked.
            onSelect={(key) => {
              // `key` was made by `scope.entryKey`, so the entry is found by the same function.
              // Only the node's own id is stored, as the network is a choice of its own.
              const picked = targets.find((entry) => scope.entryKey(entry) === key);
              if (picked) move({ target: picked.n.id });
            }}
            entryKey={scope.entryKey}
            netById={netById}
            wholeModel={false}
            placeholder="search a node"
            ariaLabel="Target node"
            disabled={fixed}
          />
        ) : (
          <MutedText>
            {home?.nodes.every(({ configuration }) => configuration.input)
              ? '— no target here (only inputs from other networks) —'
              : overTimeNote([home])
                ? '— no target here —'
                : '— all nodes observed in this case —'}
          </MutedText>
        )}
      </Chooser>
    </>
  );
}

/**
 * With a single network there is nothing to choose, unless the model combines all networks. The
 * network picker gives way to the switch alone once the whole model is the scope.
 */
function ScopeChooser({ state }: StateProps) {
  const { model, choices, move, candidates, fixed } = state;
  const { wholeModel, canWholeModel, combineAll } = candidates.scope;
  const isSeveral = userNetworks(model).length > 1;
  if (!isSeveral && !combineAll) return null;
  // Scope and target network change in one move, so that the target network is worked out for the
  // new scope and never lags behind it.
  const choose = (networkId: string) =>
    move({ networkId, targetNetwork: homeInScope(model, true, choices, networkId) });
  return (
    <Chooser label={wholeModel ? 'Scope' : 'Network'}>
      {!wholeModel && isSeveral && (
        <NetworkPicker value={choices.networkId} onChange={choose} disabled={fixed} />
      )}
      {(canWholeModel || wholeModel) && (
        <Switch
          label="Whole model"
          checked={wholeModel}
          disabled={fixed}
          onChange={(_, { checked }) => choose(checked ? WHOLE_MODEL : choices.targetNetwork)}
        />
      )}
    </Chooser>
  );
}

/** Of several cases that are read, one is shown. */
function CaseChooser({ state: { choices, move, others, fixed, locked } }: StateProps) {
  // With one case, picking another replaces the selection as well, so that the case shown stays
  // among those selected.
  const { caseId, selCases } = choices;
  if (selCases.length < 2)
    return (
      <Chooser label="Case">
        <CasePicker value={caseId} onChange={(id) => move({ caseId: id, selCases: [id] })} disabled={fixed} />
      </Chooser>
    );
  // Marks a case whose calculation is still queued or running with an ellipsis. Switching between
  // the cases is stopped only by `locked`, whereas the single picker above heeds `fixed`.
  const isWaiting = (id: string) => ['queued', 'running'].includes(others.statuses[id]);
  return (
    <Chooser label="Case shown">
      <RadioGroup
        layout="horizontal"
        aria-label="Case shown"
        value={caseId}
        disabled={locked}
        onChange={(_, { value }) => move({ caseId: value })}
      >
        {selCases.map((id) => (
          <Radio key={id} value={id} label={isWaiting(id) ? `${id} …` : id} />
        ))}
      </RadioGroup>
    </Chooser>
  );
}

/** The cases that are read together with the one shown. */
export function FurtherCases({ state: { model, choices, change, move, fixed } }: StateProps) {
  // The row of toggles follows the order of the model's cases, and so does the selection made from
  // it.
  const cases = ownCases(model).map(({ id }) => id);
  const { caseId, selCases } = choices;
  if (cases.length < 2) return null;
  const toggle = (id: string) => {
    // `!==` works as an exclusive or: the toggled case flips and the others stay. With cases A, B,
    // C and A, C selected, toggling B gives A, B, C, and toggling A gives C.
    const selected = cases.filter((each) => selCases.includes(each) !== (each === id));
    // The last selected case can't be switched off, so there is at least one to show.
    if (!selected.length) return;
    // Taking away a case that isn't shown changes only the selection. If the shown one goes, the
    // first remaining case is shown instead, in the same move.
    if (selected.includes(caseId)) change({ selCases: selected });
    else move({ caseId: selected[0], selCases: selected });
  };
  return (
    <Disclosure closed="Cases" aside={selCases.join(', ')}>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 6, paddingLeft: 20 }}>
        {cases.map((id) => (
          <ToggleButton
            key={id}
            size="small"
            icon={<CaseSwatch caseId={id} />}
            checked={selCases.includes(id)}
            disabled={fixed}
            onClick={() => toggle(id)}
          >
            {id}
          </ToggleButton>
        ))}
      </div>
    </Disclosure>
  );
}

/** Says how it stands with the result, and what running again would do. */
export function SensitivityStatus({ state }: StateProps) {
  // Without a report the line stays neutral: a first run needs action too, but nothing on the page
  // is wrong yet.
  return <StatusLine tone={state.report ? state.status.tone : 'neutral'}>{statusText(state)}</StatusLine>;
}

/**
 * The order matters. A locked result comes first because nothing else can change it, then come
 * choices that don't allow a run, then missing particles, and only then a result that is out of
 * date.
 */
function statusText({
  analysis,
  model,
  choices,
  candidates,
  inputs,
  read,
  locked,
  status,
  stale,
  dirty,
  report,
  usesParticles,
}: SensitivityState) {
  if (locked) return 'locked — showing the preserved result';
  if (!choices.target || !candidates.eligible.length)
    return refusalOf(choices, candidates, inputs, usesParticles);
  if (!inputs.length) return 'choose at least one input';
  // Has to come before `mustCalc`, which also holds here: the particles are gone, but the saved
  // figures still apply.
  if (status.swarmOnly) return SAVED_RESULTS_NOTE;
  if (read.mustCalc) {
    // There are particles, but the last calculation left out a network that is needed here, so the
    // text is about that network and not about the whole case.
    if (read.notInLastCalc && read.swarmReady) return MISSING_NETWORK_PARTICLES_TEXT;
    if (read.calcedDD)
      return `this case was calculated with DD, which produces no particles. ${describeParticleRecalc(model)}`;
    // The case was calculated and only its particles are absent, in contrast to the two texts
    // below for a failed or missing calculation.
    if (read.caseReady)
      return `particles aren’t loaded (they aren’t saved with the model). ${describeParticleRecalc(model)}`;
    return read.caseStatus === 'failed'
      ? 'this case’s last calculation failed — this recalculates it'
      : 'this case isn’t calculated — this generates its particle swarm';
  }
  // A changed model is named before changed choices, so when both hold, only the model is
  // mentioned.
  if (stale) return 'the model changed since this was computed — Recalculate to bring it up to date';
  if (dirty) return 'inputs/settings changed — Recalculate to update these results';
  if (report)
    return `up to date (${engineTitle(analysis.engine ?? 'tpx')}) — Recalculate only after changing inputs, percentiles or the target`;
  // Reached only when there is no report yet and nothing stands in the way of a first run.
  return `will calculate with ${usesParticles ? 'TRAVEX' : 'DD'}`;
}

/** Says which nodes can be chosen together; nothing in a model of one network. */
export function ScopeText({ state: { model, choices, candidates } }: StateProps) {
  // `joinedNetIds` counts the networks in the joined particles, which can be fewer than those of
  // the model; the text for combine-all needs no count.
  const { wholeModel, combineAll, joinedNetIds, canWholeModel } = candidates.scope;
  const overTime = overTimeNote([networkById(model, choices.networkId)]);
  // This note takes the place of the scope text and comes before the check for several networks,
  // so a model with one network shows it too.
  if (overTime) return <MutedText>{overTime}</MutedText>;
  if (userNetworks(model).length < 2) return null;
  if (!wholeModel)
    return (
      <MutedText>
        Scope: the {networkById(model, choices.networkId)?.name || choices.networkId} network — target and
        inputs are its nodes.{canWholeModel && ' Pick “Whole model” to span the joined swarm.'}
      </MutedText>
    );
  return (
    <MutedText>
      {combineAll
        ? 'Whole-model scope: target and inputs can be any node across all networks (combine-all folds the model into one particle swarm).'
        : `Whole-model scope: target and inputs span the joined swarm (${joinedNetIds.size} networks folded into one particle population). Forward-pass networks aren’t in the swarm and are analysed in their own single-network scope.`}
    </MutedText>
  );
}
