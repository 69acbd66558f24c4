/*
 * Lets a table form take one probability, either as a number or as the name of a constant. What is
 * typed lives in local state as a draft, shown in place of `value` until the field loses focus.
 * The draft is then dropped, and its text is committed, refused with `tellOfNoNumber`, or ignored
 * when it equals the stored one. A choice from the menu skips these checks and commits the name of
 * the constant directly.
 */
import {
  Input,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  mergeClasses,
} from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { NodeConstant } from '../../../common/document/documentTypes';
import { isOneArgument } from '../../../common/expressions/expressionCall';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { IconButton } from '../../kit/controls/IconButton';
import { isMeantAsNumber, typedNumber } from '../../kit/text/typedNumber';
import { readConstantProbability } from '../../model/tables/booleanFunctions';
import { tellOfNoNumber } from '../tellOfNoNumber';
import { useFormStyles } from './useFormStyles';

interface ProbabilityOrConstantFieldProps {
  label: string;
  value: string;
  onCommit(text: string): void;
  constants?: NodeConstant[];
}

/** Takes a probability, or the name of one of the node's constants. */
export function ProbabilityOrConstantField({
  label,
  value,
  onCommit,
  constants = [],
}: ProbabilityOrConstantFieldProps) {
  const styles = useFormStyles();
  /** Nothing before the first letter: the value may still change, and must not be stored as it was. */
  const [typed, setTyped] = useState<string>();
  // Judged on the stored value, not on the draft, so the red outline does not come and go while
  // somebody types.
  const { valid } = readConstantProbability(value, constants);
  return (
    <span className={styles.end}>
      <Input
        size="small"
        inputMode="decimal"
        aria-label={label}
        aria-invalid={!valid}
        className={mergeClasses(styles.field, !valid && styles.invalid)}
        style={{ width: 88 }}
        value={typed ?? value}
        onFocus={(event) => event.target.select()}
        onChange={(_, data) => setTyped(data.value)}
        onKeyDown={commitOnEnter}
        onBlur={() => {
          // This puts the field back to `value` on each way out below, also when the text is
          // refused. `typed` still holds the draft here, because the new state is first seen by
          // the next render.
          setTyped(undefined);
          const text = typed?.trim();
          if (text === undefined || text === value) return;
          // Undefined for a text that can't be read as a number. Such a text still passes as a
          // name, unless it looks meant as a number. A text ending in % is committed as the number
          // read from it, other accepted text as it was typed.
          const number = typedNumber(text);
          // In the expression a comma would begin another argument.
          if (!isOneArgument(text) || (number === undefined && isMeantAsNumber(text))) tellOfNoNumber(text);
          else onCommit(text.endsWith('%') && number !== undefined ? String(number) : text);
        }}
      />
      {constants.length > 0 && (
        <Menu>
          <MenuTrigger disableButtonEnhancement>
            <IconButton tip="Use a constant" icon={<AddRegular />} />
          </MenuTrigger>
          <MenuPopover>
            <MenuList>
              {constants.map(({ name }) => (
                <MenuItem
                  key={name}
                  style={{ fontFamily: 'var(--fontFamilyMonospace)' }}
                  onClick={() => onCommit(name)}
                >
                  {name}
                </MenuItem>
              ))}
            </MenuList>
          </MenuPopover>
        </Menu>
      )}
    </span>
  );
}
