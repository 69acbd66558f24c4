/*
 * Leads from the dialog of an existing network to its hypothesis tests. With unchanged settings it
 * closes the dialog and opens the tests; otherwise it runs `analyseFromDialog` first. That
 * function reports no result, so whether the dialog is still open in the store tells if the
 * changes went through.
 */
import { Button } from '@fluentui/react-components';
import { hypothesisNeedsParticleNote } from '../../engine/figures/hypothesisNetworks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage, openAnalysisOfNetwork } from '../../model/views/analysisOpeners';
import { analyseFromDialog } from './analyseFromDialog';
import { dialogSpec } from './dialogSpec';
import { useLearnDialog } from './learnDialog';

/** From the settings of a learned network to the questions that it can answer, with what was changed applied first. */
export function TestHypothesesButton({ meanProblem }: { meanProblem?: string }) {
  const { form, stored, editId, busy } = useLearnDialog();
  const model = useModelStore((state) => state.model);
  const networkId = model.constructs?.find(({ id }) => id === editId)?.network;
  if (!networkId || !hasAnalysisPage('hypothesis')) return null;
  // The identity test saves building both specs. An edit that was typed and taken back makes a new
  // form object but the same spec text, so it does not count as a change.
  const isChanged =
    form !== stored && JSON.stringify(dialogSpec(form)) !== JSON.stringify(dialogSpec(stored));
  const refusal = hypothesisNeedsParticleNote(model, networkId);
  const open = async () => {
    // The getter is kept, not a snapshot, because `constructDialog` has to be read after the
    // await.
    const store = useModelStore.getState;
    if (isChanged) await analyseFromDialog(meanProblem);
    else store().setConstructDialogOpen(false);
    // It stays open when the changes could not be applied.
    if (!store().constructDialog) openAnalysisOfNetwork('hypothesis', networkId);
  };
  return (
    <AppTooltip
      content={
        refusal ??
        (isChanged
          ? 'Apply your changes (as “Analyse again” does), then open this network’s Hypothesis tests in the Analyses section. The updated network needs calculating before the tests can run.'
          : 'Open this network’s Hypothesis tests in the Analyses section. They use the calculated network.')
      }
      relationship="description"
    >
      <Button disabledFocusable={busy || !!refusal} onClick={open}>
        {isChanged ? 'Update and test hypotheses' : 'Test hypotheses'}
      </Button>
    </AppTooltip>
  );
}
