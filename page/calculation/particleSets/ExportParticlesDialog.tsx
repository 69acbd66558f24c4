/*
 * Collects the settings of one particle export and hands them to exportParticles. The outer
 * component renders nothing until its store says open, so OpenExport mounts afresh at each opening
 * and takes its first settings from the model store at that moment. One ParticleExport object
 * holds the settings; the field parts receive it together with a `choose` callback that merges a
 * partial change. The chosen case decides which count is asked for: a number of draws for the
 * prior, a number of rows for a case. The dialog closes by itself only when the export reports
 * that it is done.
 */
import {
  Button,
  Checkbox,
  Dropdown,
  Field,
  Input,
  Option,
  Radio,
  RadioGroup,
  Spinner,
} from '@fluentui/react-components';
import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { networkColor } from '../../widgets/pickers/NetworkPicker';
import { NodeNameWithId, nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { exportParticles, type ParticleExport } from './exportParticles';
import { casesWithParticles } from './particleArchive';
import { useExportParticlesDialog } from './particleDialogStores';
import { PRIOR_CHOICE, WHOLE_MODEL_CHOICE } from './particleSetTexts';

/** Writes draws of the prior or of a calculated case into a data file. */
export function ExportParticlesDialog() {
  const { open, setOpen } = useExportParticlesDialog();
  return open && <OpenExport onClose={() => setOpen(false)} />;
}

/** The count that was typed last stands there again the next time. */
let lastParticles = '1000';

/**
 * Seeds the state of a newly opened dialog, so it reads the store once and does not subscribe. The
 * active case is preselected only if casesWithParticles lists it; otherwise the choice falls on
 * the prior, which needs no calculation.
 */
function firstChoice(): ParticleExport {
  const { model, activeCaseId } = useModelStore.getState();
  return {
    caseId: casesWithParticles(model).includes(activeCaseId) ? activeCaseId : PRIOR_CHOICE,
    networkId: WHOLE_MODEL_CHOICE,
    particles: lastParticles,
    rows: '',
    format: 'csv',
    compress: false,
  };
}

/**
 * The contract of the field parts. Counts are kept as typed text, so an input can be empty or half
 * typed without a conversion getting in the way.
 */
interface ExportFieldProps {
  chosen: ParticleExport;
  choose(change: Partial<ParticleExport>): void;
}

function OpenExport({ onClose }: { onClose(): void }) {
  const model = useModelStore((state) => state.model);
  // The function itself is passed, not its result, so React calls it on the first render only.
  const [chosen, setChosen] = useState(firstChoice);
  const [isBusy, setBusy] = useState(false);
  // Handlers pass just the keys they change. This spreads the `chosen` of the current render, so
  // two calls from one handler would keep only the second change; each handler here calls it once.
  const choose = (change: Partial<ParticleExport>) => {
    // A change of another setting has no `particles` and leaves the remembered count alone. An
    // emptied field is remembered as empty, because ?? falls back only on undefined and null.
    lastParticles = change.particles ?? lastParticles;
    setChosen({ ...chosen, ...change });
  };
  // While this waits, both buttons are disabled and the frame's own close request is ignored,
  // since `isBusy || onClose()` reaches onClose only when idle. The settings therefore cannot be
  // dismissed in the middle of an export.
  const run = async () => {
    setBusy(true);
    const isDone = await exportParticles(chosen);
    setBusy(false);
    // Without success the dialog stays open with its settings intact, so the user can change them
    // and try again.
    if (isDone) onClose();
  };
  const fields = { chosen, choose };
  return (
    <ModalFrame
      title="Export particles"
      dense
      width={480}
      onClose={() => isBusy || onClose()}
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button
            appearance="primary"
            disabled={isBusy}
            icon={isBusy ? <Spinner size="extra-tiny" /> : undefined}
            onClick={run}
          >
            {isBusy ? 'Exporting…' : 'Export'}
          </Button>
        </>
      }
    >
      <CaseField {...fields} model={model} />
      {model.networks.length > 1 && <ScopeField {...fields} model={model} />}
      {chosen.caseId === PRIOR_CHOICE ? (
        <Field label="Number of particles">
          <Input
            size="small"
            type="number"
            min={1}
            style={{ width: 120 }}
            value={chosen.particles}
            onChange={(_, { value }) => choose({ particles: value })}
          />
        </Field>
      ) : (
        <Field
          label="Repeat particles to (rows, optional)"
          hint="To reach a required size, the retained particles are repeated (tiled) up to this many rows — e.g. 1,000 → 10,000 copies each particle 10×. These are copies: more rows, not more information or accuracy."
        >
          <Input
            size="small"
            type="number"
            min={1}
            placeholder="leave blank for one row per particle"
            value={chosen.rows}
            onChange={(_, { value }) => choose({ rows: value })}
          />
        </Field>
      )}
      <FormatField {...fields} />
    </ModalFrame>
  );
}

/**
 * The Dropdown shows its `value` as plain text and marks the selection by option value, so the
 * prior needs this wording beside PRIOR_CHOICE. For a case the id serves as both.
 */
const PRIOR = 'No observations — sample the prior';

/**
 * Choosing here also switches the count field in OpenExport, which compares the same caseId with
 * PRIOR_CHOICE.
 */
function CaseField({ chosen: { caseId }, choose, model }: ExportFieldProps & { model: Model }) {
  const eligible = casesWithParticles(model);
  return (
    <Field
      label="Observations"
      hint={
        caseId === PRIOR_CHOICE
          ? 'Samples the model’s prior distributions directly — synthetic data, independent of any observations, no calculation needed.'
          : 'Exports the particle population the last TRAVEX calculation produced for this case’s observations. A node it calculated exactly has no particles: it is exported as draws from that law, and the export says which columns those are.'
      }
    >
      <Dropdown
        size="small"
        value={caseId === PRIOR_CHOICE ? PRIOR : caseId}
        selectedOptions={[caseId]}
        onOptionSelect={(_, { optionValue = PRIOR_CHOICE }) => choose({ caseId: optionValue })}
      >
        <Option value={PRIOR_CHOICE}>{PRIOR}</Option>
        {ownCases(model).map(({ id }) => {
          // A case without particles stays visible but disabled, so the user learns what it lacks:
          // an id of "Case1" then reads "Case1 — calculate with TRAVEX".
          const isEligible = eligible.includes(id);
          return (
            <Option key={id} value={id} disabled={!isEligible}>
              {isEligible ? id : `${id} — calculate with TRAVEX`}
            </Option>
          );
        })}
      </Dropdown>
    </Field>
  );
}

const WHOLE_MODEL = 'Whole model (all networks)';

/**
 * Shown only for a model with more than one network. Otherwise networkId keeps the whole-model
 * choice that firstChoice gave it.
 */
function ScopeField({ chosen, choose, model }: ExportFieldProps & { model: Model }) {
  const { networkId, caseId } = chosen;
  // When no network has the chosen id, the field shows the whole-model text instead of a name.
  const network = networkById(model, networkId);
  // All three conditions must hold, so choosing a single network or a calculated case makes the
  // warning disappear. Missing links and an empty list both count as unlinked. The result only
  // governs the warning; the Export button does not depend on it.
  const isLinkedPrior = caseId === PRIOR_CHOICE && networkId === WHOLE_MODEL_CHOICE && !!model.links?.length;
  return (
    <>
      <Field label="Scope">
        <Dropdown
          size="small"
          value={network ? nameWithId(network) : WHOLE_MODEL}
          selectedOptions={[networkId]}
          onOptionSelect={(_, { optionValue = WHOLE_MODEL_CHOICE }) => choose({ networkId: optionValue })}
        >
          <Option value={WHOLE_MODEL_CHOICE}>{WHOLE_MODEL}</Option>
          {model.networks.map(({ id, name }) => (
            <Option key={id} value={id} text={nameWithId({ name, id })}>
              <NodeNameWithId name={name || id} id={id} fontSize={12} dotColor={networkColor(model, id)} />
            </Option>
          ))}
        </Dropdown>
      </Field>
      {isLinkedPrior && (
        <WarningText>
          Your networks are joined by cross-network links. Prior sampling can’t pass values between them, so a
          whole-model prior export isn’t available — pick a single network, or export a case (posterior).
        </WarningText>
      )}
    </>
  );
}

/**
 * Parquet hides the compression box but leaves `compress` as it was. A tick therefore returns when
 * the user goes back to CSV, and the settings passed on can hold compress true together with
 * parquet. Comparing `checked` with true turns the Checkbox's possible "mixed" value into a plain
 * boolean.
 */
function FormatField({ chosen: { format, compress }, choose }: ExportFieldProps) {
  return (
    <div>
      <Field label="Format">
        <RadioGroup
          layout="horizontal"
          value={format}
          onChange={(_, { value }) => choose({ format: value as ParticleExport['format'] })}
        >
          <Radio value="csv" label="CSV" />
          <Radio value="parquet" label="Parquet (columnar, typed)" />
        </RadioGroup>
      </Field>
      {format === 'csv' && (
        <Checkbox
          checked={compress}
          label={
            <>
              Compress (.csv.gz) <MutedText>— much smaller for large exports</MutedText>
            </>
          }
          onChange={(_, { checked }) => choose({ compress: checked === true })}
        />
      )}
    </div>
  );
}
