/*
 * Builds the settings panel for a whole model: its default engine, the settings of that engine,
 * calculation preferences, and what is kept in the file. The sections read from the shared model
 * store and write back to it directly, with no save button. Document settings go through one small
 * helper as patches, while the engine choice and the two calculation switches use store actions of
 * their own. The sections for DD and for particles exclude each other, following the store's
 * particle flag. The list of split metrics is exported so that the network panel offers the same
 * choices.
 */
import { Field, makeStyles, Switch, Textarea } from '@fluentui/react-components';
import type { DdSettings, ModelSettings } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { CALCULATION_GLOSSARY } from '../../calculation/precision/calculationGlossary';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { ConvergenceInput } from '../../kit/controls/ConvergenceInput';
import { NumberSettingField } from '../../kit/controls/NumberSettingField';
import { typedPercent } from '../../kit/text/typedNumber';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { ParticleSettingsSection } from './ParticleSettingsSection';
import { Disclosure, SettingsChoice, SettingsColumns, SettingsNote, SettingsSection } from './SettingsParts';
import { EngineSettingsNote } from './settingsTexts';

/**
 * The grid is set on the dl, but each term and its text sit in a div of their own. That div has
 * display: contents and makes no box, so dt and dd land directly in the two columns; without it
 * each pair would fill a single cell.
 */
const useStyles = makeStyles({
  glossary: {
    display: 'grid',
    gridTemplateColumns: '120px 1fr',
    gap: '6px 16px',
    margin: 0,
    '& dt': { fontWeight: 600 },
    '& dd': { margin: 0, color: 'var(--colorNeutralForeground2)' },
  },
});

/** What a network or the model may choose. */
export const SPLIT_METRICS: readonly (readonly [NonNullable<DdSettings['splitMetric']>, string])[] = [
  ['entropy', 'Classic'],
  ['entropyVarianceLeverage', 'Variance-weighted'],
];

/** The settings that travel with the model, and two preferences that go with calculating it. */
export function ModelSettingsPanel() {
  // True for TRAVEX, false for DD. It stands for the model default only, so a network that pins
  // the other engine can run on settings whose section is not shown here.
  const particle = useModelStore((state) => state.particle);
  // Taking the action from getState() adds no subscription. The panel renders again through the
  // particle selector above, which is what swaps the engine section after a switch.
  const { switchEngine } = useModelStore.getState();
  return (
    <>
      <SettingsSection title="Engine">
        <EngineSettingsNote engine={particle ? 'particle' : 'dd'} scope="model" />
        <SettingsChoice
          label="Model default"
          hint="The engine every network runs on unless a network pins its own. Dynamic Discretisation (DD) discretises simulation nodes and builds a junction tree — exact on discrete models, but the tree can explode on many coupled continuous nodes. TRAVEX forward-samples particles — it handles those continuous models without discretisation, and its cross-network options (below) let several networks fuse into one joint calculation. A single network can override this from its Calculation card."
          value={particle ? 'particle' : 'dd'}
          options={[
            ['particle', 'TRAVEX'],
            ['dd', 'Dynamic Discretisation (DD)'],
          ]}
          onChange={(engine) => switchEngine(engine === 'particle')}
        />
      </SettingsSection>
      {particle ? <ParticleSettingsSection /> : <DdSection />}
      <CalculationSection />
      <FileSection />
    </>
  );
}

/**
 * Passes on just the member that changed, such as { iterations: 80 }, so setModelSettings must be
 * given a patch and not a full settings object. It is no hook: the store is read at the moment of
 * the call, which lets event handlers in several sections share it.
 */
const change = (patch: Partial<ModelSettings>) => useModelStore.getState().setModelSettings(patch);

/**
 * An unset number is handed to its field as undefined and shows only as a placeholder, whereas
 * convergence and split metric need a concrete value and fall back to 0.01 and 'entropy'. Showing
 * a default does not write it to the model. The figures 50, 0.01, 1 and 'entropy' also stand in
 * DD_SETTING_DEFAULTS of the network panel; change them together, or a network will claim to
 * inherit something other than what is displayed here.
 */
function DdSection() {
  // The empty object is supplied outside the selector on purpose: a selector that built a new
  // object on each call would look changed to the store every time and cause needless renders.
  const settings = useModelStore(({ model }) => model.settings) ?? {};
  return (
    <SettingsSection title="Dynamic Discretisation">
      <NumberSettingField
        label="Maximum iterations"
        hint="Cap on dynamic-discretisation iterations for simulation nodes."
        placeholder="50"
        least={1}
        value={settings.iterations}
        onCommit={(iterations) => change({ iterations })}
      />
      <Field label="Simulation convergence" hint="Relative-entropy tolerance for stopping.">
        <ConvergenceInput
          value={settings.convergence ?? 0.01}
          onChange={(convergence) => change({ convergence })}
        />
      </Field>
      <SettingsColumns>
        <NumberSettingField
          label="Evidence tolerance (%)"
          read={typedPercent}
          hint="Percent; values below 1% are allowed."
          placeholder="1"
          least={0}
          value={settings.tolerance}
          onCommit={(tolerance) => change({ tolerance })}
        />
        <NumberSettingField
          label="Sample size for ranked nodes"
          placeholder="5"
          least={1}
          value={settings.sampleSizeRanked}
          onCommit={(sampleSizeRanked) => change({ sampleSizeRanked })}
        />
      </SettingsColumns>
      <SettingsChoice
        label="Split metric"
        hint="Which bin dynamic discretisation splits next. Variance-weighted also accounts for how far a bin sits from the mean, which matters most on compounded products and long tails. Does not change the convergence target."
        value={settings.splitMetric ?? 'entropy'}
        options={SPLIT_METRICS}
        onChange={(splitMetric) => change({ splitMetric })}
      />
      <Field
        label="Cross-network links"
        hint="How Dynamic Discretisation shares information between linked networks."
      >
        <div>
          Dynamic Discretisation solves each network on its own and passes results across every cross-network
          link. What travels — the full marginal, or a summary statistic (mean, percentile, …) — is set by
          each link’s <b>type</b>, on the link itself. There is no “combine all networks” mode under DD;
          folding several networks into one joint calculation is TRAVEX-only.
        </div>
      </Field>
    </SettingsSection>
  );
}

/**
 * Both switches are preferences of the user, not part of the document, so they call their own
 * store actions and leave the change helper alone. Routing them through it would put them among
 * the model's settings.
 */
function CalculationSection() {
  const styles = useStyles();
  const autoCalculate = useModelStore((state) => state.autoCalculate);
  // Besides setting the switch, this supplies the summary beside the "Advanced settings" title.
  const showEngineToggle = useModelStore((state) => state.showEngineToggle);
  const { setAutoCalculate, setShowEngineToggle } = useModelStore.getState();
  return (
    <SettingsSection title="Calculation">
      <div>
        <Switch
          size="small"
          label="Auto-calculate when data changes (on cheap-enough models)"
          checked={autoCalculate}
          onChange={(_, { checked }) => setAutoCalculate(checked)}
        />
        <SettingsNote>
          Your preference, for every model: these switches are saved on this machine, not in the model file.
        </SettingsNote>
      </div>
      <FoldedPart title="What exact and sampled mean">
        <dl className={styles.glossary}>
          {CALCULATION_GLOSSARY.map(([term, text]) => (
            <div key={term} style={{ display: 'contents' }}>
              <dt>{term}</dt>
              <dd>{text}</dd>
            </div>
          ))}
        </dl>
      </FoldedPart>
      <Disclosure
        title="Advanced settings"
        summary={showEngineToggle ? 'engine toggle shown' : 'engine toggle hidden'}
      >
        <div>
          <Switch
            size="small"
            label="Show the quick engine toggle (DD / TRAVEX / TRAVEX+) & network-card engine chips"
            checked={showEngineToggle}
            onChange={(_, { checked }) => setShowEngineToggle(checked)}
          />
          <SettingsNote>
            Engine controls are a power-user control: most models run on TRAVEX. When off, the quick engine
            toggle and the engine chips on network cards in Model view are hidden; the engine stays changeable
            above.
          </SettingsNote>
        </div>
      </Disclosure>
    </SettingsSection>
  );
}

function FileSection() {
  // The whole model is selected because the tally at the bottom needs its networks and cases as
  // well as its settings, so each new model object renders this section again.
  const model = useModelStore((state) => state.model);
  // Saving results is on unless saveResults is exactly false, so a model without the member shows
  // the switch as on. Notes fall back to an empty text because React treats a Textarea whose value
  // is undefined as uncontrolled. They are written to the store with each edit, so no typed text
  // waits for the field to lose focus.
  const { saveResults, notes = '' } = model.settings ?? {};
  // Networks with 3, 0 and 5 nodes give 8. The starting value of 0 is needed for a model without
  // networks, where reduce would otherwise throw.
  const nodes = model.networks.reduce((count, network) => count + network.nodes.length, 0);
  return (
    <>
      <SettingsSection title="File">
        <div>
          <Switch
            size="small"
            label="Save calculation results in the file"
            checked={saveResults !== false}
            onChange={(_, { checked }) => change({ saveResults: checked })}
          />
          <SettingsNote>
            When on, results for every engine you have run (DD / TRAVEX / TRAVEX+) are stored, so the model
            reopens showing its marginals. Turn off to save structure and observations only — much smaller for
            a large calculated model; results are recomputed on the next calculation.
          </SettingsNote>
        </div>
      </SettingsSection>
      <SettingsSection title="Notes">
        <Field label="Notes" hint="Saved with the model.">
          <Textarea
            size="small"
            resize="vertical"
            spellCheck
            placeholder="Description, assumptions, provenance…"
            value={notes}
            onChange={(_, { value }) => change({ notes: value })}
          />
        </Field>
      </SettingsSection>
      <SettingsSection>
        <SettingsNote>
          {counted(model.networks.length, 'network')} · {counted(nodes, 'node')} ·{' '}
          {counted(ownCases(model).length, 'case')}
        </SettingsNote>
      </SettingsSection>
    </>
  );
}
