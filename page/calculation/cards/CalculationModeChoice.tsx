/*
 * Lets the user choose how eagerly exact routes are taken, and writes the choice into the particle
 * settings of the model. The hook asks the engine once per mount whether it accepts a mode; its
 * answer is meant for the available prop, which hides the choice when false.
 */
import { Field, makeStyles, Radio, RadioGroup } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { CalculationMode } from '../../../common/document/documentTypes';
import { CALCULATION_MODES, modelCalculationMode } from '../../engine/routes/calculationModes';
import { engineCaps } from '../../engine/routes/engineCaps';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  hint: { display: 'block', color: 'var(--colorNeutralForeground3)', fontSize: '11px', lineHeight: '15px' },
});

/** Whether the engine can be told how eagerly to take exact routes. */
export function useEngineTakesCalculationMode(): boolean {
  // Starts as false, so the choice stays hidden until the engine has answered.
  const [takes, setTakes] = useState(false);
  useEffect(() => {
    // The cleanup clears this flag, so an answer that arrives after unmounting does not set state.
    let shown = true;
    engineCaps().then(({ calculationMode }) => shown && setTakes(!!calculationMode));
    return () => {
      shown = false;
    };
  }, []);
  return takes;
}

/** How eagerly the particle engine takes exact routes through the model. */
export function CalculationModeChoice({ available }: { available: boolean }) {
  const styles = useStyles();
  const mode = useModelStore(({ model }) => modelCalculationMode(model));
  if (!available) return null;
  return (
    <Field label="Calculation">
      <RadioGroup value={mode} onChange={(_, { value }) => chooseMode(value as CalculationMode)}>
        {CALCULATION_MODES.map(({ value, label, hint }) => (
          <Radio
            key={value}
            value={value}
            label={
              <>
                {label}
                <span className={styles.hint}>{hint}</span>
              </>
            }
          />
        ))}
      </RadioGroup>
    </Field>
  );
}

function chooseMode(mode: CalculationMode): void {
  const { model, setModelSettings } = useModelStore.getState();
  // Choosing the current mode again leaves the model untouched, so no change is recorded.
  if (mode === modelCalculationMode(model)) return;
  // 'auto' is stored as the absence of a mode. From { count: 5000, calculationMode: m }, choosing
  // 'auto' leaves { count: 5000 }; if the mode was the sole setting, particle becomes undefined
  // rather than an empty object.
  const { calculationMode: _replaced, ...others } = model.settings?.particle ?? {};
  const particle = mode === 'auto' ? others : { ...others, calculationMode: mode };
  setModelSettings(
    { particle: Object.keys(particle).length ? particle : undefined },
    'Calculation mode changed',
  );
}
