/*
 * Lets the user take a learned network into their own networks, either as a fitted snapshot made
 * of ordinary nodes or, for a learning network, as a copy that goes on learning. The outer
 * component finds the network and its construct in the store and shows nothing without both. The
 * inner one holds the choices and relies on two hooks: one asks the engine for the fitted form
 * whenever the construct or the covariate options change, the other runs the copying with its
 * progress and a way to stop it. The form the engine returns is both shown for picking families
 * and handed on when the user adds it.
 */
import {
  Button,
  Checkbox,
  Dropdown,
  Field,
  makeStyles,
  Option,
  Radio,
  RadioGroup,
  Spinner,
} from '@fluentui/react-components';
import { useEffect, useMemo, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { ExportOptions, FittedForm } from '../../../common/routes/learningRouteTypes';
import { constructSpecHash } from '../../engine/constructs/constructSpecHash';
import { exportFittedForm } from '../../engine/routes/constructRoutes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedOrLearningNetwork } from '../../model/document/ownedNetworkView';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isLearningNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { categoricalCovariates } from './categoricalCovariates';
import { FittedFormView } from './FittedFormView';
import { addFittedModel, addLearningCopy } from './fittedModelExport';
import type { PickedFamilies } from './inputFamilies';

const useStyles = makeStyles({
  target: { width: '320px', justifySelf: 'start' },
});

/** Takes what a network has learned into the user's own networks. */
export function ExportFittedDialog() {
  // Selects the id alone, and undefined while another dialog is open, so that other changes in the
  // store's dialog state do not render this one anew.
  const networkId = useModelStore(({ dialog }) =>
    dialog?.kind === 'exportFitted' ? dialog.networkId : undefined,
  );
  const model = useModelStore((state) => state.model);
  const network = networkById(model, networkId);
  const construct = networkId && constructOfNetwork(model, networkId);
  // If the network or its construct is deleted while the dialog is open, it disappears. The key
  // gives another network a fresh OpenDialog, so that target, mode and picks are not carried over.
  return network && construct ? (
    <OpenDialog key={networkId} model={model} network={network} construct={construct} />
  ) : null;
}

interface OpenDialogProps {
  model: Model;
  network: Network;
  construct: LearningConstruct;
}

/**
 * Reads the store outside React's rendering, so it can be one constant for all handlers instead of
 * a hook in the component.
 */
const close = () => useModelStore.getState().openExportFitted(null);

function OpenDialog({ model, network, construct }: OpenDialogProps) {
  const styles = useStyles();
  const learning = isLearningNetwork(model, network);
  const isRegression = construct.kind === 'glm';
  const [mode, setMode] = useState<'fitted' | 'copy'>('fitted');
  const [covariates, setCovariates] = useState<'data' | 'inputs'>('data');
  const [wantsDependence, setDependence] = useState(false);
  const [targetId, setTargetId] = useState('');
  const copy = useLearningCopy(network.id);
  // The tick is remembered apart from its effect. Choosing "Values to set" turns the dependence
  // off, as there are no distributions left to tie together, and going back to the data brings the
  // earlier tick back.
  const dependence = covariates === 'data' && wantsDependence;
  // The mode is not among the inputs, so the fit starts as soon as the dialog opens, and switching
  // to the copy and back keeps its answer.
  const { form, error, fitting, picked, pick } = useFittedForm(model, construct, { covariates, dependence });
  // Checks learning as well, since the choice of mode is offered for learning networks alone.
  const isCopy = learning && mode === 'copy';
  // Does nothing until a form has arrived. The dropdown's "" for a new network becomes null here.
  const add = () => form && addFittedModel({ network, construct, form, picked, targetId: targetId || null });
  // A progress of undefined means that no copy is running, whereas 0 means one has just begun, so
  // the tests below compare with undefined and not for truth. While a copy runs, Cancel stops it
  // and leaves the dialog open; otherwise Cancel closes the dialog.
  return (
    <ModalFrame
      title={learning ? 'Add to my model' : 'Export fitted model'}
      width={720}
      onClose={close}
      actions={
        <>
          <Button onClick={copy.progress === undefined ? close : copy.stop}>Cancel</Button>
          {isCopy ? (
            <Button
              appearance="primary"
              disabledFocusable={copy.progress !== undefined}
              icon={copy.progress === undefined ? undefined : <Spinner size="extra-tiny" />}
              onClick={copy.start}
            >
              {copy.progress === undefined
                ? 'Add a learning copy'
                : `Copying… ${Math.round(100 * copy.progress)}%`}
            </Button>
          ) : (
            <Button appearance="primary" disabledFocusable={!form} onClick={add}>
              {learning ? 'Add the fitted model' : 'Export'}
            </Button>
          )}
        </>
      }
    >
      {learning && (
        <RadioGroup
          aria-label="What to add"
          value={mode}
          disabled={copy.progress !== undefined}
          onChange={(_, { value }) => setMode(value as typeof mode)}
        >
          <Radio
            value="fitted"
            label="The fitted model: the learned values written into ordinary tables and expressions (a snapshot)"
          />
          <Radio
            value="copy"
            label="A learning copy: still a learning network that keeps learning from its data - yours, independent of this analysis"
          />
        </RadioGroup>
      )}
      {isCopy ? (
        <div>
          A copy of {network.name} joins your networks as a learning network of its own, with its own settings
          and its own copy of the data. Change it, link it into your models, analyse it: this analysis keeps
          its network and never changes the copy.
        </div>
      ) : (
        <>
          <div>
            {isRegression
              ? `The regression in ${network.name} as ordinary nodes for use in another network: the covariates as nodes and the outcome as the fitted equation, with the maximum likelihood estimates written in.`
              : `The model in ${network.name} as ordinary nodes for use in another network, with the maximum likelihood estimates written in.`}{' '}
            It does not need the network calculated.
          </div>
          {isRegression && (
            // The field names every control inside it, so that the checkbox stands beside it.
            <div>
              <Field label="Covariates">
                <RadioGroup
                  value={covariates}
                  onChange={(_, { value }) => setCovariates(value as typeof covariates)}
                >
                  <Radio
                    value="data"
                    label="Distributions from the data - observe a covariate to set it, or leave it to its data's distribution"
                  />
                  <Radio value="inputs" label="Values to set - each starts at its column's mean" />
                </RadioGroup>
              </Field>
              <Checkbox
                label="Keep the dependence between the continuous covariates (one multivariate Normal from the data, solved exactly)"
                disabled={covariates !== 'data'}
                checked={dependence}
                onChange={(_, { checked }) => setDependence(checked === true)}
              />
            </div>
          )}
          <Field label="Put it">
            <TargetChoice
              className={styles.target}
              {...{ model, targetId }}
              sourceId={network.id}
              onTarget={setTargetId}
            />
          </Field>
          <EarlierExports {...{ model, network, construct }} />
          {fitting && <Spinner size="extra-tiny" label="Fitting…" labelPosition="after" />}
          {error && (
            <div role="alert">
              <WarningText>{error}</WarningText>
            </div>
          )}
          {error && learning && (
            <div>
              A learning copy needs no fitted form: it keeps learning from its own copy of the data.{' '}
              <Button size="small" onClick={() => setMode('copy')}>
                Add a learning copy instead
              </Button>
            </div>
          )}
          {form && (
            <FittedFormView
              form={form}
              spec={construct.spec}
              isRegression={isRegression}
              picked={picked}
              onPick={pick}
            />
          )}
        </>
      )}
    </ModalFrame>
  );
}

interface TargetChoiceProps {
  className: string;
  model: Model;
  sourceId: string;
  /** "" for a new network. */
  targetId: string;
  onTarget(targetId: string): void;
}

function TargetChoice({ className, model, sourceId, targetId, onTarget }: TargetChoiceProps) {
  // Leaves out the source itself, networks with a kind of their own, and generated or learning
  // ones, so that ordinary networks are what remains to add nodes to. The list below puts ""
  // first, for a new network.
  const targets = model.networks.filter(
    ({ id, kind }) => id !== sourceId && !kind && !isGeneratedOrLearningNetwork(model, id),
  );
  // Used for the options and for the closed dropdown alike, so both read the same. A network with
  // a blank name shows its id.
  const textOf = (id: string) => (id ? `Into ${networkById(model, id)?.name || id}` : 'In a new network');
  return (
    <Dropdown
      size="small"
      className={className}
      value={textOf(targetId)}
      selectedOptions={[targetId]}
      onOptionSelect={(_, { optionValue }) => onTarget(optionValue ?? '')}
    >
      {['', ...targets.map(({ id }) => id)].map((id) => (
        <Option key={id} value={id}>
          {textOf(id)}
        </Option>
      ))}
    </Dropdown>
  );
}

function EarlierExports({ model, network, construct }: OpenDialogProps) {
  // Computed before the early return because hooks must run in the same order on each render, and
  // memoized so that the hash is not worked out again until the construct changes.
  const key = useMemo(() => constructSpecHash(construct), [construct]);
  // An exported network remembers its source in fittedFrom, which is how it is found again even
  // after it has been renamed.
  const earlier = model.networks.filter(({ fittedFrom }) => fittedFrom?.network === network.id);
  if (!earlier.length) return null;
  // The key saved at the export is compared with that of the construct now; a difference marks the
  // export as out of date. The non-null assertion holds because the filter above kept only
  // networks with a fittedFrom.
  const names = earlier.map(
    ({ name, fittedFrom }) =>
      name + (fittedFrom!.key === key ? '' : ' (out of date: the data or settings have changed since)'),
  );
  return <div>Exported before as {names.join(', ')}. Exporting again adds a new network.</div>;
}

interface FittedFormState {
  form?: FittedForm;
  error?: string;
  /**
   * The family chosen for a node, by node. It lives beside the form because a pick makes sense
   * only for the form it was made on.
   */
  picked: PickedFamilies;
}

/** The engine's answer for the choices as they are now. */
function useFittedForm(
  model: Model,
  construct: LearningConstruct,
  { covariates, dependence }: ExportOptions,
) {
  const { kind, spec } = construct;
  // Starts as fitting, so the spinner is there on the first render, before the effect has run.
  const [state, setState] = useState<FittedFormState & { fitting: boolean }>({ picked: {}, fitting: true });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the model only tells the types of the same data's columns
  useEffect(() => {
    // Some fits take minutes, which nobody else should wait for.
    const controller = new AbortController();
    const { signal } = controller;
    const answered = (answer: Pick<FittedFormState, 'form' | 'error'>) => {
      // Once the choices have changed or the dialog has closed, an answer is dropped. Without this
      // test a slow earlier fit could overwrite a newer one, and the rejection caused by the abort
      // itself would show up as an error.
      if (!signal.aborted) setState({ ...answer, picked: {}, fitting: false });
    };
    // Removes the old form at once, which also disables the add button, so a form fitted for the
    // previous choices cannot be added by mistake.
    setState({ picked: {}, fitting: true });
    const categorical = categoricalCovariates(model, construct);
    // The member is left out when no covariate is categorical: spreading the 0 of an empty list
    // adds nothing.
    const options = { covariates, dependence, ...(categorical.length && { categorical }) };
    exportFittedForm({ construct: engineConstructKind(kind), spec, options }, { signal }).then(
      (form) => answered({ form }),
      (error: Error) => answered({ error: error.message }),
    );
    // Runs before the next request and when the dialog goes away.
    return () => controller.abort();
  }, [kind, spec, covariates, dependence]);
  // Builds on the state as it is at the time of the update, so that two picks in quick succession
  // are both kept.
  const pick = (node: string, family: string) =>
    setState((now) => ({ ...now, picked: { ...now.picked, [node]: family } }));
  return { ...state, pick };
}

/** A copy of a large network takes a while, and can be stopped. */
function useLearningCopy(networkId: string) {
  // Undefined while nothing is being copied. The controller is kept with the progress so that stop
  // reaches the run now under way.
  const [job, setJob] = useState<{ controller: AbortController; progress: number }>();
  const start = async () => {
    const controller = new AbortController();
    setJob({ controller, progress: 0 });
    // Each report of progress sets a new job object with the same controller, so stopping still
    // works after any number of reports. The progress is a fraction, shown as a percentage: 0.25
    // reads "25%".
    await addLearningCopy(networkId, controller.signal, (progress) => setJob({ controller, progress }));
    // Brings the button back to its resting state once the copying has resolved.
    setJob(undefined);
  };
  // start is wrapped so that click handlers get a function that returns nothing instead of a
  // promise. stop has no effect when there is no job.
  return { progress: job?.progress, start: () => void start(), stop: () => job?.controller.abort() };
}
