import { noNumberText } from '../kit/text/typedNumber';
import { notify } from '../model/notices/notifications';

/** Says that a text that was typed or pasted is no number and changed nothing. */
export function tellOfNoNumber(text: string): void {
  notify({ id: 'no-number', intent: 'warning', timeout: 6000, ...noNumberText(text) });
}
