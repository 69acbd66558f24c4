/*
 * Renders a "When" dropdown that sets which step a link between a dynamic and a non-dynamic
 * network names. The networks are looked up in the model by id, and stepChoices turns the pair
 * into labelled steps, or into null, in which case nothing is drawn. The picker keeps no state:
 * the chosen step comes in as a prop and goes back through onStep, where undefined means that the
 * link names no step.
 */
import { Dropdown, Option } from '@fluentui/react-components';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import { mayNameStep } from '../../model/links/networkLinkRules';
import { dynamicStepList, isLostStepLink, stepUnitWord, timeWithUnit } from '../../model/links/stepLinks';

interface DbnLinkStepPickerProps {
  model: Model;
  sourceNetwork: string;
  targetNetwork: string;
  step?: number;
  /** One that exists: its nodes may leave no choice. */
  link?: NetworkLink;
  onStep(step?: number): void;
}

/** When a link between a dynamic network and another one reads or is read; nothing for other links. */
export function DbnLinkStepPicker({
  model,
  sourceNetwork,
  targetNetwork,
  step,
  link,
  onStep,
}: DbnLinkStepPickerProps) {
  const choices = stepChoices(
    model,
    networkById(model, sourceNetwork),
    networkById(model, targetNetwork),
    link,
  );
  if (!choices) return null;
  // A step beyond the data is still the one that the link names.
  const other = { step, label: isLostStepLink({ step }) ? 'Deleted: choose another' : `Step ${step}` };
  // A null step is treated like undefined, so it finds the first choice. Step 0 is a real step and
  // is kept as it is.
  const chosen = choices.find((each) => each.step === (step ?? undefined)) ?? other;
  return (
    <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
      <span style={{ minWidth: 40, color: 'var(--colorNeutralForeground2)' }}>When</span>
      <Dropdown
        size="small"
        aria-label="When"
        style={{ flex: 1, minWidth: 0 }}
        value={chosen.label}
        selectedOptions={[String(chosen.step)]}
        onOptionSelect={(_, { optionValue }) =>
          onStep(choices.find((each) => String(each.step) === optionValue)?.step)
        }
      >
        {choices.map(({ step: value, label }) => (
          <Option key={String(value)} value={String(value)}>
            {label}
          </Option>
        ))}
      </Dropdown>
    </div>
  );
}

/** The first choice names no step. */
function stepChoices(model: Model, source?: Network, target?: Network, link?: NetworkLink) {
  // Exactly one of the two networks must be dynamic. If the target is, the link feeds its run or
  // its first step; otherwise it reads one step of the source.
  if (!source || !target || isDynamicNetwork(source) === isDynamicNetwork(target)) return null;
  if (isDynamicNetwork(target))
    return [
      { step: undefined, label: 'For the whole run' },
      { step: 0, label: 'At the first step' },
    ].filter(({ step }) => !link || link.step === step || mayNameStep(model, link, step));
  // The unit word is put in capitals for labels that start with it, so "month" would give "At the
  // last month" first and "Month" in the step labels.
  const unit = stepUnitWord(source);
  const capitalised = unit[0].toUpperCase() + unit.slice(1);
  return [
    { step: undefined, label: `At the last ${unit}` },
    ...dynamicStepList(model, source).map(({ step, label }) => ({
      step,
      label: timeWithUnit(capitalised, label),
    })),
  ];
}
