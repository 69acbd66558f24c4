import { counted } from '../../common/text/countTexts';
import { noNumberText } from '../kit/text/typedNumber';
import { notify } from '../model/notices/notifications';

/** Says that a text that was typed or pasted is no number and changed nothing. */
export function tellOfNoNumber(text: string): void {
  notify({ id: 'no-number', intent: 'warning', timeout: 6000, ...noNumberText(text) });
}

interface Size {
  rows: number;
  columns: number;
}

/** Says that a pasted block is larger than what it was to fill, and changed nothing. */
export function tellOfMisfit(block: Size, room: Size): void {
  const sizeText = ({ rows, columns }: Size) => `${counted(rows, 'row')} and ${counted(columns, 'column')}`;
  notify({
    id: 'no-number',
    intent: 'warning',
    timeout: 8000,
    title: 'The pasted block does not fit',
    body: `It has ${sizeText(block)}, and from the chosen cell on the table has ${sizeText(room)}. Nothing was changed.`,
  });
}
