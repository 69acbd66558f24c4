/*
 * Edits the particle engine's settings, which live as one object inside the model's settings, and
 * offers the calculation mode next to them. Particle count and seed go through setSampling and the
 * link mode through chooseCrossNetworkMode; both ignore a value that is already in force and hand
 * the rest to changeParticleSettings. That function combines the change with the stored object and
 * writes it back with a reason text. An absent member stands for the default, so the object itself
 * may be missing too.
 */
import type { CrossNetworkMode, ParticleSettings } from '../../../common/document/documentTypes';
import { isCombineAll } from '../../../common/document/engineChoice';
import {
  CalculationModeChoice,
  useEngineTakesCalculationMode,
} from '../../calculation/cards/CalculationModeChoice';
import { particleSettingsDescription } from '../../engine/figures/precisionLadder';
import { CALCULATION_MODES, modelCalculationMode } from '../../engine/routes/calculationModes';
import { FoldedNote } from '../../kit/blocks/FoldedNote';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { NumberSettingField } from '../../kit/controls/NumberSettingField';
import { withMembers } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { Disclosure, SettingsChoice, SettingsNote, SettingsSection } from './SettingsParts';
import { PrecisionExplainer } from './settingsTexts';

/** The particle engine's settings, which hold for the whole model. */
export function ParticleSettingsSection() {
  const model = useModelStore((state) => state.model);
  // An unset count stays undefined, so the field shows its placeholder of 1000 and nothing is
  // written to the model until the user commits a value.
  const { count } = model.settings?.particle ?? {};
  return (
    <SettingsSection title="TRAVEX engine">
      <NumberSettingField
        label="Particles"
        hint="Exactly how many particles a calculation uses — never more. Fewer = faster and noisier; more = slower and tighter. Split into independent replicates - four replicates, eight from 64,000 particles - so every statistic shows its precision. (default 1,000: the quick first look)"
        placeholder="1000"
        least={1}
        value={count}
        onCommit={(value) => setSampling('count', value)}
      />
      <div>
        <FoldedNote>{particleSettingsDescription(model.settings?.particle)}</FoldedNote>
      </div>
      {isCombineAll(model) && (
        <div>
          “Combine everything” makes the whole model one particle population, so the count above is the whole
          model's.
        </div>
      )}
      <FoldedPart title="What does this mean?">
        <SettingsNote whole>
          <b>Calculate</b> always runs exactly the particle count above and shows the precision beside every
          statistic. <b>Run to precision</b> asks for the rule: one figure (which statistic of which node, how
          close) or the whole model. The whole-model rule recalculates from the result you have: it starts at
          the count the measured precision predicts, raises the count by 1.5 to 4 times each attempt (sized
          from the error so far), and stops when the precision you set there is reached or the maximum is. The
          precision and the maximum are set in the Run to precision dialog (10% and 16,000 particles unless
          you change them there; not saved with the model).
        </SettingsNote>
        <PrecisionExplainer />
      </FoldedPart>
      <AdvancedSettings />
    </SettingsSection>
  );
}

/**
 * Short forms for the disclosure's summary line; LINK_EXPLANATIONS holds the long ones. Typing it
 * as a Record over CrossNetworkMode makes a new mode fail the type check until it has an entry.
 */
const LINK_SUMMARIES: Record<CrossNetworkMode, string> = {
  automatic: 'links as linked',
  combineAll: 'links: combine everything (TRAVEX+)',
  passResults: 'links: nothing combined (legacy)',
};

function AdvancedSettings() {
  const model = useModelStore((state) => state.model);
  const takesMode = useEngineTakesCalculationMode();
  const seed = model.settings?.particle?.seed;
  // This also shapes the option list below: 'passResults' is offered only while it is the current
  // mode, so such a model still shows its choice, and the option vanishes once another mode is
  // picked.
  const links = crossNetworkMode(model.settings?.particle);
  const mode = CALCULATION_MODES.find(({ value }) => value === modelCalculationMode(model));
  // When the engine takes no calculation mode the first entry is false, and filter(Boolean) drops
  // it before the join, so no stray separator appears. With no seed and automatic links the result
  // is "seed 7 · links as linked". A seed of 0 is shown as 0, since ?? replaces only null and
  // undefined.
  const summary = [takesMode && mode?.label, `seed ${seed ?? 7}`, LINK_SUMMARIES[links]];
  return (
    <Disclosure title="Advanced settings" summary={summary.filter(Boolean).join(' · ')}>
      <CalculationModeChoice available={takesMode} />
      <NumberSettingField
        label="Random seed"
        hint="Fixes the random draws so every run of this model is reproducible — the same model gives the same results. A model-level setting; you rarely need to change it. To sanity-check the results are stable, change it and recalculate: if the marginals barely move, the sampling error is small and the answer is trustworthy; if they move a lot, raise the particle count or use Run to precision with the one-figure rule. (default 7)"
        placeholder="7"
        value={seed}
        onCommit={(value) => setSampling('seed', value)}
      />
      <SettingsChoice
        stacked
        label="Cross-network links"
        hint="How TRAVEX treats links between networks. As linked: a Combined link makes its two networks one calculation; a One-way or Statistic link keeps them separate and passes its value in one direction. Combine everything: every link, statistics included, is treated as Combined and the whole model is one calculation."
        value={links}
        options={[
          ['automatic', 'As linked (each link does what its type says)'],
          ['combineAll', 'Combine everything (TRAVEX+)'],
          ...(links === 'passResults'
            ? ([
                ['passResults', 'Nothing combined (every Combined link treated as One-way) — legacy'],
              ] as const)
            : []),
        ]}
        onChange={chooseCrossNetworkMode}
      />
      <SettingsNote>{LINK_EXPLANATIONS[links]}</SettingsNote>
    </Disclosure>
  );
}

/**
 * Declared below the component that uses it, which works because the lookup happens during
 * rendering, when the module has finished loading. Reading it while the module loads, above this
 * point, would throw. It is indexed by the current mode, so each mode needs an entry.
 */
const LINK_EXPLANATIONS = {
  automatic: (
    <>
      Each link acts by its type. <b>Combine networks</b> folds its two networks into one graph — observations
      inform both ways and links from one source stay correlated. <b>Pass marginals (one-way)</b> or a{' '}
      <b>summary-statistic</b> keeps the networks separate and passes just that value one direction. Set this
      on each link.
    </>
  ),
  combineAll: (
    <>
      <b>TRAVEX+ — overrides all per-network engine choices.</b> Every network runs as part of one TRAVEX
      calculation at the model's particle count, with the tightest per-network accuracy target applied to the
      whole.
    </>
  ),
  passResults: (
    <>
      <b>Legacy mode.</b> The model combines nothing — each network is solved on its own and results are
      passed one-way across every link, exactly as Dynamic Discretisation does (downstream an observation
      never flows back to the source, and links from one source aren’t kept correlated). Kept for models saved
      with it and for DD-vs-TRAVEX comparison. New models should use <b>Automatic</b>, where a{' '}
      <b>Pass marginals (one-way)</b> link gives the same one-way passing per link; switching away here can’t
      be undone from this menu.
    </>
  ),
};

function crossNetworkMode(settings: ParticleSettings | undefined): CrossNetworkMode {
  // crossNetwork decides whenever it is set, and forceFullJoin is consulted only without it. {
  // forceFullJoin: true } gives 'combineAll', { crossNetwork: 'passResults', forceFullJoin: true }
  // gives 'passResults', and missing settings give 'automatic'.
  return settings?.crossNetwork ?? (settings?.forceFullJoin ? 'combineAll' : 'automatic');
}

function chooseCrossNetworkMode(mode: CrossNetworkMode) {
  const { model } = useModelStore.getState();
  // Compares the resolved mode, not the stored member, so choosing 'combineAll' on a model that
  // has only forceFullJoin set changes nothing.
  if (mode === crossNetworkMode(model.settings?.particle)) return;
  // Automatic is stored as the absence of a value, which crossNetworkMode reads back as
  // 'automatic' as long as forceFullJoin is cleared too.
  const crossNetwork = mode === 'automatic' ? undefined : mode;
  // Both members must be written together. If a former true stayed behind when the user picks
  // 'automatic', crossNetworkMode would find no crossNetwork and resolve to 'combineAll' again.
  // The || turns false into undefined, so only true is ever stored from here.
  const forceFullJoin = mode === 'combineAll' || undefined;
  changeParticleSettings({ crossNetwork, forceFullJoin }, 'Cross-network mode changed');
}

function setSampling(key: 'count' | 'seed', value: number | undefined) {
  const { model } = useModelStore.getState();
  // Committing an unchanged field stops here and so does not report a settings change to the
  // store. An unset member and a committed undefined count as equal.
  if (model.settings?.particle?.[key] === value) return;
  changeParticleSettings({ [key]: value });
}

function changeParticleSettings(
  changed: Partial<ParticleSettings>,
  why = 'Particle engine settings changed',
) {
  // The model is read at the moment of the change, not taken from a render, so the patch lands on
  // the settings as they are now.
  const { model, setModelSettings } = useModelStore.getState();
  // Starts from the stored members, so changing the seed keeps the particle count and the link
  // mode.
  const particle = withMembers(model.settings?.particle ?? {}, changed);
  // If no member is left, undefined is stored in place of an empty object, so a model back at its
  // defaults looks like one that never had particle settings.
  setModelSettings({ particle: Object.keys(particle).length ? particle : undefined }, why);
}
