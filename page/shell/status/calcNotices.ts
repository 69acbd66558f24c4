/*
 * Turns changes of the calculation fields in the store into notes for the user. One subscription
 * compares each state with the one before and calls a function for warnings, errors or cancelling.
 * Notes have fixed ids, by which a later state can take them away. The warnings told last are
 * remembered outside the subscription, so they outlast it.
 */
import { dismissNote, notify, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';

/** Tells the user what came of calculations; the answer ends that. */
export function watchCalculations(): () => void {
  return useModelStore.subscribe((state, before) => {
    // The nonce shows that warnings were set again even if their text is the same.
    if (state.calcWarningsNonce !== before.calcWarningsNonce && state.calcWarnings.length)
      tellWarnings(state);
    if (state.calcWarnings !== before.calcWarnings && !state.calcWarnings.length) {
      known = {};
      dismissNote('calc-warnings');
    }
    if (state.calcErrorNonce !== before.calcErrorNonce || state.calcError !== before.calcError)
      tellError(state);
    // One that started by itself is also cancelled by the page, when another model is opened.
    if (state.calcCancelledNonce > before.calcCancelledNonce && !state.calcIsAuto) tellCancelled();
    // The note about cancelling would be out of date once the next calculation runs.
    if (state.calculating && !before.calculating) dismissNote('calc-cancelled');
    if (state.summaryWarning && state.summaryWarning !== before.summaryWarning) {
      notify({
        intent: 'warning',
        timeout: 7000,
        title: 'Not fully supported yet',
        body: state.summaryWarning,
      });
      // Clearing the field lets the same warning be told again later. It calls this listener once
      // more, but with null, so nothing is repeated.
      useModelStore.setState({ summaryWarning: null });
    }
  });
}

/** The warnings that the user knows, from the last calculation of the same model. */
let known: { modelId?: string; body?: string } = {};

function tellWarnings({ calcWarnings, model }: StoreState) {
  const body = calcWarnings.join('\n\n');
  // Must be looked up before notify is called below, which may put a note with this id on show
  // again. A note that is still open is renewed; one that was closed with the same text for the
  // same model goes only to the log.
  const isClosed = !shownNotes().some(({ id }) => id === 'calc-warnings');
  const logOnly = isClosed && known.modelId === model.id && known.body === body;
  known = { modelId: model.id, body };
  notify({
    id: 'calc-warnings',
    intent: 'warning',
    timeout: 0,
    title: 'Calculation completed with warnings',
    body,
    logOnly,
  });
}

function tellError({ calcError }: StoreState) {
  if (calcError)
    notify({ id: 'calc-error', intent: 'error', timeout: 0, title: 'Calculation failed', body: calcError });
  else dismissNote('calc-error');
}

function tellCancelled() {
  notify({
    id: 'calc-cancelled',
    intent: 'info',
    timeout: 8000,
    title: 'Cancelling calculation',
    body: 'The engine stops at the next safe point. If the calculation was using a lot of memory, it may take a little while after cancelling for that memory to be released.',
  });
}
