/*
 * Lists the operations of a proposed change, each with an icon picked from the name of the
 * operation. The names are matched by pattern, so an operation nobody listed still gets an icon,
 * that of editing.
 */
import { makeStyles } from '@fluentui/react-components';
import {
  AddCircleRegular,
  DeleteRegular,
  EditRegular,
  FlowRegular,
  type FluentIcon,
  MathFormulaRegular,
  TableRegular,
} from '@fluentui/react-icons';
import type { ToolStep } from '../turn/toolTypes';

const useStyles = makeStyles({
  steps: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    margin: 0,
    padding: 0,
    listStyle: 'none',
    fontSize: '12px',
    lineHeight: '16px',
    '& li': { display: 'flex', gap: '8px' },
    '& svg': { flexShrink: 0, fontSize: '14px', color: 'var(--colorNeutralForeground3)' },
  },
});

/** The operations of a change that the user is asked about. */
export function StepList({ steps }: { steps: ToolStep[] }) {
  return (
    <ul className={useStyles().steps}>
      {steps.map(({ op, text }, i) => {
        const Icon = stepIcon(op);
        return (
          <li key={i}>
            <Icon />
            {text}
          </li>
        );
      })}
    </ul>
  );
}

/**
 * The order matters, as the first match wins: an op such as delete_link gets the delete icon, not
 * the link one. The first two patterns match only at the start of the name, the others anywhere in
 * it.
 */
const STEP_ICONS: [RegExp, FluentIcon][] = [
  [/^(delete|remove)/, DeleteRegular],
  [/^add_node/, AddCircleRegular],
  [/link/, FlowRegular],
  [/expression|partition/, MathFormulaRegular],
  [/table/, TableRegular],
];

const stepIcon = (op: string) => STEP_ICONS.find(([names]) => names.test(op))?.[1] ?? EditRegular;
