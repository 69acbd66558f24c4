/*
 * Builds the commands of the Assistant tab: showing the panel, starting a conversation and opening
 * the settings. Labels and availability come from the conditions passed in, while the actions go
 * to the panel's store at the time they run.
 */
import { ChatAddRegular, ChatSparkleRegular, SettingsRegular } from '@fluentui/react-icons';
import { openAssistantSettings, useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

/**
 * The getter is kept, not a snapshot, so each action works on the panel's state at that moment.
 */
const panel = useAssistantPanelStore.getState;

/** The commands of the Assistant tab. */
export function assistantRows({ assistantOpen, canClearConversation }: CommandConditions): Command[] {
  return [
    ...section('Assistant', 'Assistant', [
      {
        id: 'assistant.toggle',
        label: assistantOpen ? 'Hide assistant' : 'Show assistant',
        icon: ChatSparkleRegular,
        checked: assistantOpen,
        run: () => panel().toggle(),
      },
      {
        id: 'assistant.new',
        label: 'New conversation',
        icon: ChatAddRegular,
        enabled: canClearConversation,
        // Clears first and then opens, so that the panel is showing even if it was hidden when the
        // command ran.
        run() {
          panel().clear();
          panel().setOpen(true);
        },
      },
    ]),
    ...section('Assistant', 'Settings', [
      {
        id: 'assistant.settings',
        label: 'Assistant settings',
        icon: SettingsRegular,
        run: openAssistantSettings,
      },
    ]),
  ];
}
