import type { MessageLogEntry } from '../../model/notices/messageLog';

/** The icon and colour of a message are those of the notice that it was. */
export { INTENT_LOOKS as MESSAGE_INTENTS } from './NotificationHost';

export type MessageFilter = 'all' | 'error' | 'warning' | 'info';

/** The filter buttons of the Messages window. */
export const MESSAGE_FILTERS: readonly { key: MessageFilter; label: string }[] = [
  { key: 'all', label: 'All' },
  { key: 'error', label: 'Errors' },
  { key: 'warning', label: 'Warnings' },
  { key: 'info', label: 'Info' },
];

export function messageFilterMatches(
  filter: MessageFilter,
  { intent }: Pick<MessageLogEntry, 'intent'>,
): boolean {
  return filter === 'all' || intent === filter || (filter === 'info' && intent === 'success');
}
