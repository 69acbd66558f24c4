/*
 * Returns the settings commands of two tabs in one list, with the network's settings offered under
 * both and the model's under Model alone.
 */
import { OptionsRegular, SettingsRegular } from '@fluentui/react-icons';
import { useModelStore } from '../../model/store/modelStore';
import { type Command, type RibbonGroup, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

const store = useModelStore.getState;

/** The settings of the model and of its active network, at the end of the tabs Network and Model. */
export function settingsCommands(now: CommandConditions): Command[] {
  // Wraps the row in its own section, because the same command goes to two groups and needs an id
  // for each.
  const ofNetwork = (group: RibbonGroup, id: string) =>
    section(group, 'Settings', [
      {
        id,
        label: 'Network settings',
        icon: OptionsRegular,
        enabled: now.hasNetwork,
        // The network is looked up on running, so the settings opened are those of the network
        // active then.
        run: () => store().setSettingsOpen('network', store().activeNetworkId),
      },
    ]);
  return [
    ...ofNetwork('Network', 'network.settings'),
    ...section('Model', 'Settings', [
      {
        id: 'model.settings',
        label: 'Model settings',
        icon: SettingsRegular,
        run: () => store().setSettingsOpen('model'),
      },
    ]),
    ...ofNetwork('Model', 'model.networkSettings'),
  ];
}
