/*
 * Asks for a stopping rule, either for the whole model or for one figure of one node, and starts
 * the run that follows it. The form state sits in the outer component, while the inner one exists
 * just while the dialog is open and fits the form to the model, the active network and any preset.
 * From the form it derives the chosen node, its current figure and what is still lacking, and
 * these decide whether a run may start. Starting closes this dialog, opens the report window and
 * then issues the calculation. The whole-model precision and maximum bypass the form and go
 * straight to the store.
 */
import { Button, Dropdown, Field, makeStyles, Option, Select } from '@fluentui/react-components';
import { TargetRegular } from '@fluentui/react-icons';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type { ParticleSettings } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { refineMaxOf, refineTargetOf } from '../../../common/document/particleSettings';
import type { ExactRouteOffer } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { grouped } from '../../../common/text/countTexts';
import { numberFormatter } from '../../engine/figures/figureTexts';
import { getEngineVersion } from '../../engine/routes/engineVersion';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { NumberSettingField } from '../../kit/controls/NumberSettingField';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber, typedPercent } from '../../kit/text/typedNumber';
import { exactWord, isExactThroughout, sampledResultCounts } from '../../model/cases/figureExactness';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { formatProbabilityPercent } from '../../widgets/charts/numberFormats';
import { DialogFooterSlot, FloatingWindow } from '../../widgets/FloatingWindow';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { nodeOfferText, takenNodeOfferText, unresolvedNodeOfferText } from '../offers/exactRouteOffers';
import { cheapestNodeOffer, offerPrice, takenAtMaximumOf } from '../offers/offerReading';
import { mergedRouting } from '../routing/routingRecords';
import { runToPrecisionOffer } from '../run/calcButtonState';
import { calculateCommand } from '../run/calculateCommand';
import { useCalculationBusy } from '../run/useCalculationBusy';
import { PrecisionCard } from './PrecisionCard';
import { roughDuration } from './precisionWords';
import {
  type CurrentFigure,
  currentFigure,
  EMPTY_PRECISION_FORM,
  figureWords,
  isUnreached,
  lackingInForm,
  type OfferedNetwork,
  offeredFigures,
  openedPrecisionForm,
  type PrecisionForm,
  type PrecisionPreset,
  sharpenRequest,
  withNode,
} from './runToPrecisionForm';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: '14px',
    padding: '4px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  fields: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '12px 16px', alignItems: 'start' },
  tolerance: { display: 'flex', gap: '6px' },
  number: { width: '96px', minWidth: 0 },
  dropdown: { minWidth: 0, width: '100%' },
  route: { display: 'flex', alignItems: 'center', gap: '12px', '& > :first-child': { flex: 1 } },
  footer: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  note: { flex: 1, minWidth: 0 },
});

const store = useModelStore.getState;
const close = () => store().setSharpenOpen(false);

/** Chooses how precise the model, or one figure of it, has to become, and starts the run. */
export function RunToPrecisionDialog() {
  const isOpen = useModelStore((state) => state.sharpenOpen);
  // What was typed last stays for the next time.
  const [form, setForm] = useState(EMPTY_PRECISION_FORM);
  // The inner dialog mounts anew at each opening, so its effects run again, while the form
  // survives here.
  return isOpen && <OpenDialog form={form} setForm={setForm} />;
}

interface FormProps {
  form: PrecisionForm;
  /**
   * Takes a function instead of a finished form, so that changes made in quick succession each
   * start from the latest form and none is lost.
   */
  setForm(change: (form: PrecisionForm) => PrecisionForm): void;
}

function OpenDialog({ form, setForm }: FormProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const preset = useModelStore((state) => state.sharpenPreset) as PrecisionPreset | null;
  const cancel = useModelStore((state) => state.calcCancel);
  const calculating = useCalculationBusy();
  const canSharpenUnreached = useSharpenUnreached();
  // Falls back to the first case; with no cases at all this is undefined, which the result count
  // below guards against.
  const dataSet = caseById(model, activeCaseId) ?? model.dataSets[0];
  // Kept between renders because the effect below depends on it: a new list on each render would
  // make that effect run after each one.
  const offered = useMemo(() => offeredFigures(model, dataSet), [model, dataSet]);
  // Runs on opening and again when the model, the offered figures, the active network or the
  // preset changes. The earlier form is passed in, so the new one can be built from it.
  useEffect(() => {
    setForm((before) => openedPrecisionForm(before, { model, offered, activeNetworkId, preset }));
  }, [setForm, model, offered, activeNetworkId, preset]);

  // All results are read for these, which is too much for each key that is pressed.
  const { allExact, hasResult } = useMemo(
    () => ({
      allExact: isExactThroughout(model, dataSet),
      hasResult: !!dataSet && sampledResultCounts(model, dataSet).results > 0,
    }),
    [model, dataSet],
  );
  const offer = useMemo(
    () => runToPrecisionOffer(model, activeCaseId, calculating, true),
    [model, activeCaseId, calculating],
  );
  const maximum = refineMaxOf(model.settings?.particle);
  // Undefined when the form names a network or node that is not on offer, for instance while
  // nothing has been chosen.
  const node = offered
    .find(({ network }) => network.id === form.network)
    ?.nodes.find(({ id }) => id === form.node);
  const figure = currentFigure(model, dataSet, form);
  // Holds the text of what is still missing, and is falsy once the form is complete. It therefore
  // serves both as the gate below and as the explanation on the button.
  const lacking = lackingInForm(form, node, figure, canSharpenUnreached);
  // The two rules have separate gates: the whole model depends on the offer, a figure on a
  // complete form. A model without sampled figures or a running calculation blocks both.
  const mayStart = !calculating && !allExact && (form.rule === 'model' ? offer.enabled : !lacking);

  // The report window is opened before the calculation begins, so it can show the progress and
  // then the result. The call is not awaited, as this dialog is closed by then.
  const start = (request: RunRequest) => {
    close();
    store().setAccuracyRunOpen(true);
    void calculateCommand(request);
  };
  // For the whole model just a start count is sent, the target and maximum being model settings; a
  // figure request is built from the form.
  const run = () =>
    start(
      form.rule === 'model'
        ? { refine: { startCount: offer.startCount } }
        : { sharpen: sharpenRequest(form) },
    );
  // The first obstacle that applies is given, from a running calculation down to an incomplete
  // form. The last sentence is reached when a figure run can start, and then describes that run.
  const reason = () => {
    if (calculating) return 'A calculation is running.';
    if (allExact)
      return `Nothing to run: every figure in this case is ${exactWord(dataSet)}, so there is no sampling error to tighten.`;
    if (form.rule === 'model') return offer.hint;
    if (lacking) return lacking;
    return `Recalculate until ${figureWords(form)} of ${node?.name || 'the node'} is within the closeness you asked for, using up to ${grouped(maximum)} particles.`;
  };
  // Exactness is tested first here, ahead of a running calculation, unlike in the tip. If a run
  // may start, the line explains its scope; otherwise it repeats the reason why not.
  const note = () => {
    if (allExact)
      return `Nothing to run: every figure in this case is ${exactWord(dataSet)} (or a fed input), so there is no sampling error to tighten.`;
    if (mayStart)
      return 'Recalculates every case; the whole model climbs together, so the figure is read from the same joint draw.';
    return reason();
  };
  // For an unreached state that the engine can climb to, the exact-route line is told to hide,
  // since the explanation above it already covers a route taken by the run itself. The button in
  // that line starts the same figure request with its own particle maximum, which goes along with
  // the request instead of into the settings.
  return (
    <FloatingWindow
      title="Run to precision"
      icon={<TargetRegular />}
      initial={{
        x: 160,
        y: 80,
        w: Math.min(600, window.innerWidth - 48),
        h: Math.min(480, window.innerHeight - 100),
      }}
      onClose={close}
    >
      <div className={styles.page}>
        <span>
          {`The whole model runs again with more particles, so every figure improves; the rule you choose decides when it stops. It uses up to ${grouped(maximum)} particles and stops as soon as the rule is met.`}
        </span>
        <TitledBlock title="Stop when">
          <span>
            <SegmentedChoice<PrecisionForm['rule']>
              ariaLabel="Stop when"
              value={form.rule}
              options={RULES}
              onChange={(rule) => setForm((before) => ({ ...before, rule }))}
            />
          </span>
        </TitledBlock>
        {form.rule === 'model' ? (
          <WholeModelRule hint={offer.hint} />
        ) : (
          <>
            <FigureFields
              form={form}
              setForm={setForm}
              offered={offered}
              figure={figure}
              canSharpenUnreached={canSharpenUnreached}
            />
            <FigureExplanation form={form} figure={figure} canSharpenUnreached={canSharpenUnreached} />
            <ExactRouteLine
              form={form}
              hidden={isUnreached(figure) && canSharpenUnreached}
              mayStart={mayStart}
              onRun={(maxParticles) => start({ sharpen: sharpenRequest(form), maxParticles })}
            />
          </>
        )}
      </div>
      <DialogFooterSlot>
        <div className={styles.footer}>
          <span className={styles.note}>
            <MutedText>{note()}</MutedText>
          </span>
          {!allExact && (
            <AnalysisRunBar
              inline
              hasResult={hasResult}
              running={calculating}
              disabled={!mayStart}
              tip={reason()}
              onRun={run}
              onCancel={cancel ?? undefined}
            />
          )}
          <Button size="small" onClick={close}>
            Close
          </Button>
        </div>
      </DialogFooterSlot>
    </FloatingWindow>
  );
}

/**
 * Puts the longer explanation in a tooltip, so the choice itself stays two short labels.
 */
const ruleLabel = (label: string, tip: string): ReactNode => (
  <AppTooltip relationship="description" content={tip}>
    <span>{label}</span>
  </AppTooltip>
);

/**
 * The first item of each pair is the value stored as the form's rule; the constant assertion keeps
 * it a literal type, so it fits the form.
 */
const RULES = [
  [
    'model',
    ruleLabel(
      'The whole model is precise',
      'In every network, 9 in 10 nodes have the 90% interval on their mean within the precision below. The final, sign-off run.',
    ),
  ],
  [
    'figure',
    ruleLabel(
      'One figure is precise',
      'One statistic of one sampled node is within the tolerance you give. A small step for a figure you will quote.',
    ),
  ],
] as const;

/** Whether the engine can climb for a state that no particle has reached yet. */
function useSharpenUnreached() {
  // False until the engine has answered, so at first an unreached state is treated as one that
  // cannot be sharpened.
  const [can, setCan] = useState(false);
  useEffect(() => {
    // Cleared on unmounting, so an answer that arrives after the dialog has closed sets no state.
    let shown = true;
    getEngineVersion().then((version) => {
      // Capabilities are gathered from two fields, the second winning where both name the same
      // one. With no version, or neither field, the result is an empty object and the answer stays
      // false.
      const caps = { ...version?.caps, ...version?.capabilities };
      if (shown) setCan(!!caps.sharpenUnreached);
    });
    return () => {
      shown = false;
    };
  }, []);
  return can;
}

function WholeModelRule({ hint }: { hint: string }) {
  const styles = useStyles();
  // The target is stored as a fraction and edited as a percentage: 0.075 becomes 750, is rounded,
  // and shows as 7.5; typing 7.5 stores 0.075. Rounding before the division hides floating-point
  // residue and leaves at most two decimals. A missing target stays undefined, so the placeholder
  // can show.
  const { refineTarget, refineMax } = useModelStore(({ model }) => model.settings?.particle) ?? {};
  // Acts at once on the store, before any run is started. For the target, an empty or negative
  // entry is ignored while 0 is accepted; for the maximum, an empty entry is passed on as
  // undefined.
  const set = (key: keyof ParticleSettings, value?: number) => store().setSessionPrecision(key, value);
  return (
    <>
      <div className={styles.fields}>
        <NumberSettingField
          label="Precision (%)"
          read={typedPercent}
          placeholder="10"
          hint="For 9 in 10 of each network's nodes, the 90% interval on the mean is no wider than ± this, relative to the node's own scale (max(|mean|, SD)). 0 = run to the maximum. For this session; not saved with the model."
          value={refineTarget === undefined ? undefined : Math.round(10_000 * refineTarget) / 100}
          onCommit={(value) => value !== undefined && value >= 0 && set('refineTarget', value / 100)}
        />
        <NumberSettingField
          label="Maximum particles"
          placeholder="16000"
          hint="The most particles the run may use. It stops earlier when the rule is met."
          value={refineMax}
          onCommit={(value) => set('refineMax', value)}
        />
      </div>
      <MutedText>{hint}</MutedText>
      <PrecisionCard />
    </>
  );
}

interface FigureProps {
  form: PrecisionForm;
  figure: CurrentFigure;
  canSharpenUnreached: boolean;
}

/** The cheapest way to compute the chosen node exactly. */
function useExactRoute({ network, node }: PrecisionForm): ExactRouteOffer | null {
  // Fields, explanation and exact-route line call this with the same form, so they agree on the
  // route. Without a network there is nothing to look up and the result is null.
  const model = useModelStore((state) => state.model);
  return network ? cheapestNodeOffer(mergedRouting(model, network), node) : null;
}

function FigureFields({
  form,
  setForm,
  offered,
  figure,
  canSharpenUnreached,
}: FigureProps & FormProps & { offered: readonly OfferedNetwork[] }) {
  const styles = useStyles();
  const route = useExactRoute(form);
  const place = offered.find(({ network }) => network.id === form.network);
  const node = place?.nodes.find(({ id }) => id === form.node);
  // Merges a partial change into the latest form, leaving the other entries alone.
  const set = (change: Partial<PrecisionForm>) => setForm((before) => ({ ...before, ...change }));
  // Locks the tolerance where it would mean nothing: the state is ruled out, or no particle has
  // reached it and either the engine cannot climb to it or the run computes it exactly. An
  // unreached state that the engine will climb to by sampling keeps an editable tolerance.
  const isFixed =
    figure.ruledOut || (isUnreached(figure) && (!canSharpenUnreached || !!route?.takenUnderPrecision));
  // A categorical node is asked about by state and a continuous one by statistic; the statistic
  // field also stands in when no node is found. A node without listed states gives an empty
  // choice, which is then disabled.
  return (
    <div className={styles.fields}>
      <Field label="Network">
        <NetworkPicker
          value={form.network}
          options={offered.map(({ network }) => network)}
          ariaLabel="Network of the figure"
          disabled={!offered.length}
          triggerStyle={{ minWidth: 160 }}
          onChange={(id) => {
            // The old node belongs to the old network, so the first node of the new one is chosen
            // in the same update. That way the form does not pass through a state where the two
            // disagree. An empty network hands on undefined.
            const nodes = offered.find(({ network }) => network.id === id)?.nodes;
            setForm((before) => withNode({ ...before, network: id }, nodes?.[0]));
          }}
        />
      </Field>
      <Field label="Node">
        <Choice
          label="Node of the figure"
          value={form.node}
          options={(place?.nodes ?? []).map(({ id, name }) => [id, name || id])}
          onChange={(id) =>
            setForm((before) =>
              withNode(
                before,
                place?.nodes.find((each) => each.id === id),
              ),
            )
          }
        />
      </Field>
      {node && !isContinuousNode(node) ? (
        <Field label="Probability of">
          <Choice
            label="State of the figure"
            value={form.state}
            options={(node.configuration.states ?? []).map((state) => [state, state])}
            onChange={(state) => set({ state })}
          />
        </Field>
      ) : (
        <Field label="Statistic">
          <Choice
            label="Statistic of the figure"
            value={form.statistic}
            options={STATISTICS}
            onChange={(statistic) => set({ statistic: statistic as PrecisionForm['statistic'] })}
          />
        </Field>
      )}
      {form.statistic === 'percentile' && (
        <Field label="Percentile">
          <NumberTextInput
            className={styles.number}
            value={form.percentile}
            read={typedPercent}
            onText={(percentile) => set({ percentile })}
          />
        </Field>
      )}
      <Field label="Within ±">
        <span className={styles.tolerance}>
          <NumberTextInput
            aria-label="Within ±"
            className={styles.number}
            disabled={isFixed}
            value={form.tolerance}
            read={form.relative ? typedPercent : typedNumber}
            onText={(tolerance) => set({ tolerance })}
          />
          <Select
            size="small"
            aria-label="Unit of the tolerance"
            disabled={isFixed}
            value={form.relative ? 'relative' : 'units'}
            onChange={(_, { value }) => set({ relative: value === 'relative' })}
          >
            <option value="relative">% of its value</option>
            <option value="units">in the node's units</option>
          </Select>
        </span>
      </Field>
    </div>
  );
}

/**
 * The first item of each pair goes into the form through a cast, so it must be a statistic the
 * form's type knows; a mismatch would not be reported by the compiler.
 */
const STATISTICS = [
  ['mean', 'Mean'],
  ['percentile', 'Percentile'],
] as const;

interface ChoiceProps {
  /**
   * Read out by assistive technology; the visible caption comes from the surrounding field.
   */
  label: string;
  value: string;
  /**
   * The value is what the form stores, the label what the list shows. Values also serve as keys
   * and so must be unique within a list.
   */
  options: readonly (readonly [value: string, label: string])[];
  onChange(value: string): void;
}

/**
 * A controlled dropdown: the text shown is looked up from the value, so a value absent from the
 * options gives a blank box instead of a stale label. Clearing events without a value are ignored,
 * and an empty list disables the control.
 */
function Choice({ label, value, options, onChange }: ChoiceProps) {
  return (
    <Dropdown
      size="small"
      className={useStyles().dropdown}
      aria-label={label}
      disabled={!options.length}
      value={options.find(([each]) => each === value)?.[1] ?? ''}
      selectedOptions={[value]}
      onOptionSelect={(_, { optionValue }) => optionValue !== undefined && onChange(optionValue)}
    >
      {options.map(([each, text]) => (
        <Option key={each} value={each}>
          {text}
        </Option>
      ))}
    </Dropdown>
  );
}

const figureText = numberFormatter(1);

/**
 * Builds one running text from fragments: what the figure reads now, what a run would do about it,
 * and general advice. The fragments bring their own spaces and full stops, so a changed one must
 * keep them.
 */
function FigureExplanation({ form, figure, canSharpenUnreached }: FigureProps) {
  const model = useModelStore((state) => state.model);
  const route = useExactRoute(form);
  const name = networkById(model, form.network)?.nodes.find(({ id }) => id === form.node)?.name;
  const { bound, ruledOut, value } = figure;
  // The bound is compared with undefined, not tested for truth, so a bound of 0 would still be
  // reported. A figure without a value adds nothing after its name.
  const reads = () => {
    if (bound !== undefined)
      return ` currently reads ≤ ${formatProbabilityPercent(bound)} (no particle reached it)`;
    if (ruledOut) return ' is 0: the model rules this state out';
    return value === undefined ? '' : ` currently reads ${figureText(value)}`;
  };
  // Each test narrows the case: past the second, the state is possible but unreached; past the
  // third, the engine can climb to it. What remains is whether the run samples until particles
  // arrive or takes an exact route by itself.
  const further = () => {
    if (ruledOut) return 'There is nothing to tighten. ';
    if (!isUnreached(figure)) return '';
    if (!canSharpenUnreached)
      return 'Sampling cannot put a tolerance on it yet: it has no value to be a percentage of, and no sampling error until particles reach it. Run the whole model with a higher maximum first, or choose a state the particles have reached. ';
    if (!route?.takenUnderPrecision)
      return `No particle has reached ${form.state} yet: the run climbs until particles reach it, then until it is within the tolerance. `;
    // The price is scaled by 1000 for the duration text, so 2.5 is passed as 2500. An undefined
    // price gets its own wording, as a time cannot be stated.
    const price = offerPrice(route);
    return `Run computes it exactly (${price === undefined ? 'its time is known only by running it' : roughDuration(1000 * price)}). `;
  };
  // The target is a fraction, so 0.125 is given as 12.5 percent, to three significant digits.
  const signOff = formatSignificant(100 * refineTargetOf(model.settings?.particle), 3);
  return (
    <span>
      {form.node && (
        <>
          {`${figureWords(form)} of `}
          <b>{name || form.node}</b>
          {`${reads()}. `}
        </>
      )}
      {further()}
      <MutedText>
        {`A tighter request costs roughly four times the particles for every halving. Only sampled nodes are listed: an exact figure has no sampling error to tighten. For a categorical node the figure is the probability of one of its states. The default tolerance is the whole-model precision (${signOff}%).`}
      </MutedText>
    </span>
  );
}

interface ExactRouteLineProps {
  form: PrecisionForm;
  /** The explanation tells of a route that the run takes by itself. */
  hidden: boolean;
  /**
   * The same gate as the footer's run button, so both ways of starting open and close together.
   */
  mayStart: boolean;
  /**
   * Receives the particle maximum at which the engine takes the exact route.
   */
  onRun(maximum: number): void;
}

/** What computing the node exactly would take. */
function ExactRouteLine({ form, hidden, mayStart, onRun }: ExactRouteLineProps) {
  const styles = useStyles();
  const route = useExactRoute(form);
  // Fetched before the early return, as hooks must be; used below to replace node ids in the text
  // by names.
  const nodes = useModelStore(({ model }) => networkById(model, form.network)?.nodes);
  // Hiding applies just to a route that the run takes by itself. One that needs a higher maximum
  // is still listed, because the explanation does not mention it.
  if (!route || (hidden && route.takenUnderPrecision)) return null;
  // A route already taken wins over an unresolved one, so a route with both marks gets the wording
  // for taken.
  const textOf = route.takenUnderPrecision
    ? takenNodeOfferText
    : route.unresolved
      ? unresolvedNodeOfferText
      : nodeOfferText;
  // May be missing, in which case the line is text without a button. The button is also left out
  // for a route that the run takes anyway.
  const maximum = takenAtMaximumOf(route);
  return (
    <div className={styles.route}>
      <span>{textOf(route, form.node, (id) => nodes?.find((node) => node.id === id)?.name || id)}</span>
      {!route.takenUnderPrecision && maximum && (
        <AppTooltip
          relationship="description"
          content="Runs to precision once with this maximum, so the engine takes the exact route. Your model's maximum is not changed."
        >
          <Button size="small" disabledFocusable={!mayStart} onClick={() => onRun(maximum)}>
            Run with that maximum
          </Button>
        </AppTooltip>
      )}
    </div>
  );
}
