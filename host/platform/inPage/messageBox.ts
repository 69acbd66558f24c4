/*
 * Shows a message with a row of buttons on a dialog layer and settles with the position of the one
 * pressed. Cancelling answers `cancelButton`, and the arrow keys only move the focus along the
 * row.
 */
import type { MessageQuestion } from '../dialogTypes';
import { icon } from './dialogIcons';
import { type DialogLayer, element } from './dialogLayer';

/** Answers the position of the button pressed. `danger`: the button that destroys something. */
export function showMessage(layer: DialogLayer, question: MessageQuestion, danger?: number): Promise<number> {
  const { type, title, message, detail, buttons, defaultButton, cancelButton } = question;
  return layer.show<number>((close) => {
    // Once `danger` is given no button is styled as primary, not even the default one.
    const row = buttons.map((text, position) =>
      element(
        'button',
        {
          type: 'button',
          className:
            position === danger
              ? 'danger'
              : position === defaultButton && danger === undefined
                ? 'primary'
                : '',
          onclick: () => close(position),
        },
        text,
      ),
    );
    // A `defaultButton` outside the row leaves the focus to the first button.
    return {
      label: title || message,
      className: 'message',
      focus: row[defaultButton] ?? row[0]!,
      cancelled: cancelButton,
      onKey(event) {
        const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
        const at = row.findIndex((button) => button.matches(':focus'));
        // Adding the length wraps to the left too: from the first of three, (0 - 1 + 3) % 3 is 2.
        if (step) row[(at + step + row.length) % row.length]!.focus();
      },
      children: [
        element('div', { className: 'heading' }, icon(type), element('h2', {}, title || message)),
        element(
          'div',
          { className: 'text' },
          title ? element('p', { className: detail ? 'strong' : '' }, message) : undefined,
          detail ? element('p', {}, detail) : undefined,
        ),
        element('div', { className: 'buttons' }, ...row),
      ],
    };
  });
}
