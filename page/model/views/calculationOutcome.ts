import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { withNetwork } from '../document/modelLookUps';
import { withMembers } from '../networkEdits/editedNodes';
import { engineModeOf } from '../store/engineModes';
import { type FieldSetters, fieldSetters, settingsUpdate } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';

const FIELDS = {
  setCalcErrorRestartable: 'calcErrorRestartable',
  setRefusedFinding: 'refusedFinding',
  setCalcWarning: 'calcWarning',
  setCalcProgress: 'calcProgress',
} as const;

/** What came of a calculation, and the engine for the next. */
export interface CalculationOutcomeActions extends FieldSetters<typeof FIELDS> {
  /** Shown to the user; nothing takes the error away with all that belongs to it. */
  setCalcError(message?: string | null): void;
  setCalcWarnings(warnings: string[]): void;
  notifyCalcCancelled(): void;
  /** For the cases of one run: those without a text in `errors` were calculated. */
  applyCaseCalcOutcome(caseIds: string[], errors: Record<string, string>): void;
  setAutoCalculate(on: boolean): void;
  /** Particles or dynamic discretisation for the whole model. */
  switchEngine(particle: boolean): void;
  /** Every network then follows the engine of the model. */
  clearAllEngineOverrides(): void;
}

export function calculationOutcomeActions(tools: StoreTools): CalculationOutcomeActions {
  const { get, guardedUpdate, lastingUpdate } = tools;
  const setKept = settingsUpdate(tools);

  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    setCalcError(message) {
      guardedUpdate(
        message
          ? { calcError: message, calcErrorNonce: get().calcErrorNonce + 1 }
          : { calcError: null, calcErrorRestartable: false, refusedFinding: null },
      );
    },
    setCalcWarnings(calcWarnings) {
      const calcWarningsNonce = get().calcWarningsNonce + (calcWarnings.length ? 1 : 0);
      guardedUpdate({ calcWarnings, calcWarningsNonce });
    },
    notifyCalcCancelled: () => void guardedUpdate({ calcCancelledNonce: get().calcCancelledNonce + 1 }),
    applyCaseCalcOutcome(caseIds, errors) {
      const caseCalcErrors = { ...get().caseCalcErrors };
      for (const id of caseIds) {
        const error = entryOf(errors, id);
        if (error) caseCalcErrors[id] = error;
        else delete caseCalcErrors[id];
      }
      guardedUpdate({ caseCalcErrors });
    },
    setAutoCalculate: (autoCalculate) => setKept({ autoCalculate }),
    switchEngine(particle) {
      get().switchEngineMode(engineModeOf(get().model, particle));
    },
    clearAllEngineOverrides() {
      const { model } = get();
      if (withoutOwnEngines(model) === model) return;
      const text = 'Engine overrides cleared (apply default to all networks)';
      lastingUpdate(withoutOwnEngines, { why: [[null, text]] });
    },
  };
}

/** The model with every network on its default engine; the same model when none had one of its own. */
function withoutOwnEngines(model: Model): Model {
  return model.networks.reduce(
    (changed, { id }) =>
      withNetwork(changed, id, (network) => {
        const { engine, ...settings } = network.settings ?? {};
        if (!engine) return network;
        return withMembers(network, { settings: Object.keys(settings).length ? settings : undefined });
      }),
    model,
  );
}
