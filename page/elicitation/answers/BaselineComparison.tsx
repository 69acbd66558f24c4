import { Switch } from '@fluentui/react-components';
import { Fragment, useState } from 'react';
import { oneDecimal } from '../record/outOf100';

const STORAGE_KEY = 'zorvik.elicitCompare';

/** Whether answers are shown beside the baseline's, kept on this machine. */
export function useCompareWithBaseline(): [on: boolean, setOn: (on: boolean) => void] {
  const [on, setOn] = useState(readCompare);
  const change = (on: boolean) => {
    setOn(on);
    try {
      localStorage.setItem(STORAGE_KEY, on ? 'on' : 'off');
    } catch {
      // The choice then lasts as long as the page.
    }
  };
  return [on, change];
}

function readCompare() {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'on';
  } catch {
    return false;
  }
}

export function CompareWithBaselineSwitch({ on, onChange }: { on: boolean; onChange(on: boolean): void }) {
  return (
    <Switch label="Compare with the baseline" checked={on} onChange={(_, { checked }) => onChange(checked)} />
  );
}

interface BaselineDifferencesProps {
  states: string[];
  answer: number[] | undefined;
  baseline: number[] | undefined;
}

/** How far each state moved from the baseline's answer, out of 100. */
export function BaselineDifferences({ states, answer, baseline }: BaselineDifferencesProps) {
  if (!answer || answer.length !== baseline?.length) return null;
  return (
    <span style={{ fontSize: '12px', lineHeight: '16px' }}>
      From the baseline:{' '}
      {answer.map((share, i) => {
        const difference = Number(oneDecimal((share - baseline[i]) * 100));
        const { sign, color } = SIGNS[Math.sign(difference) + 1];
        return (
          <Fragment key={i}>
            {i > 0 && ' · '}
            {states[i]}{' '}
            <b style={{ color }}>
              {sign}
              {Math.abs(difference)}
            </b>
          </Fragment>
        );
      })}
    </span>
  );
}

/** Of a fall, no change and a rise. */
const SIGNS = [
  { sign: '−', color: 'var(--colorStatusDangerForeground1)' },
  { sign: '±', color: 'var(--colorNeutralForeground1)' },
  { sign: '+', color: 'var(--colorStatusSuccessForeground1)' },
];
