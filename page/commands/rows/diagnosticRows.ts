/*
 * Offers validation, diagnostics and routing reports at three places: the active network, the
 * whole model and the Data tab. The handlers calculate nothing; they write to the store which
 * dialog or card should be open and for which network or level. Where a handler opens the
 * validation dialog, it switches to the matching workspace first.
 */
import { CalculatorRegular, MapRegular, PulseRegular, ShieldCheckmarkRegular } from '@fluentui/react-icons';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

const store = useModelStore.getState;

/** How the active network was calculated, and what is checked when values are typed. */
export function networkDiagnosticCommands({ hasNetwork: enabled }: CommandConditions): Command[] {
  // Two rows share this handler, one under Validation and one under Calculate, so both lead to the
  // same card.
  const openCard = () => store().openModelPopup('diagnostics');
  return [
    ...section('Network', 'Validation', [
      {
        id: 'network.dataValidation',
        label: 'Data validation',
        icon: ShieldCheckmarkRegular,
        enabled,
        run() {
          showWorkspace('network');
          // The level tells the dialog whose bounds are meant: 'network' here, 'model' in the row
          // for the whole model.
          store().setBoundsDialogLevel('network');
        },
      },
      {
        id: 'network.diagnostics',
        label: 'Network diagnostics',
        icon: PulseRegular,
        enabled,
        ribbonOnly: true,
        run: openCard,
      },
      {
        id: 'network.routing',
        label: 'Routing report',
        icon: MapRegular,
        enabled,
        ribbonOnly: true,
        run: () => store().setRoutingDialogNetwork(store().activeNetworkId),
      },
    ]),
    ...section('Network', 'Calculate', [
      {
        id: 'network.calcDiagnostics',
        label: 'Calculation settings & diagnostics',
        icon: CalculatorRegular,
        enabled,
        run: openCard,
      },
    ]),
  ];
}

/** The same for the whole model. Its windows begin with the active network. */
export function modelDiagnosticCommands({ hasNetworks: enabled }: CommandConditions): Command[] {
  // Takes the active network, else the first in the model, else null. With no active id and
  // networks n1 and n2 the result is n1; with an empty list `?.` gives undefined, which becomes
  // null. It is a function so that the choice is made on the click.
  const firstShown = () => store().activeNetworkId || (store().model.networks[0]?.id ?? null);
  const openDiagnostics = () => store().setDiagnosticsDialogNetwork(firstShown());
  return [
    ...section('Model', 'Validation', [
      {
        id: 'model.dataValidation',
        label: 'Manage data validation',
        icon: ShieldCheckmarkRegular,
        run() {
          // This row sets no `enabled`, so unlike its neighbours it does not wait for the model to
          // have a network.
          showWorkspace('model');
          store().setBoundsDialogLevel('model');
        },
      },
      {
        id: 'model.diagnostics',
        label: 'Model diagnostics',
        icon: PulseRegular,
        enabled,
        ribbonOnly: true,
        run: openDiagnostics,
      },
      {
        id: 'model.routing',
        label: 'Routing report',
        icon: MapRegular,
        enabled,
        run: () => store().setRoutingDialogNetwork(firstShown()),
      },
    ]),
    ...section('Model', 'Calculate', [
      {
        id: 'model.calcDiagnostics',
        label: 'Calculation settings & diagnostics',
        icon: CalculatorRegular,
        enabled,
        run: openDiagnostics,
      },
    ]),
  ];
}

/**
 * Opens the same network-level dialog as the Network tab does, but over the data workspace, so the
 * user stays with the data.
 */
export function dataDiagnosticCommands({ hasNetwork }: CommandConditions): Command[] {
  return section('Data', 'Validation', [
    {
      id: 'data.dataValidation',
      label: 'Data validation',
      icon: ShieldCheckmarkRegular,
      enabled: hasNetwork,
      run() {
        showWorkspace('data');
        store().setBoundsDialogLevel('network');
      },
    },
  ]);
}
