/*
 * Offers the settings that shape the report: percentiles, chart colours and the clipping of the
 * tornado. They live in two places. Percentiles and clipping are choices of this analysis, written
 * through `change` and disabled when `fixed`, while the colours sit in the model store and are
 * shared by its charts. `isNumericTarget` decides both whether the percentiles are offered and
 * what the closed fold says about them.
 */
import { Button, Input, makeStyles } from '@fluentui/react-components';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { TORNADO_DOWN_COLOR, TORNADO_UP_COLOR } from '../../widgets/charts/chartColors';
import { Chooser } from '../blocks/Choosers';
import { DecimalInput } from '../blocks/DecimalInput';
import { Disclosure } from '../blocks/Disclosure';
import { clampPercent, PERCENTILE_PRESETS, parsePercentiles } from './sensitivityTexts';
import type { SensitivityState } from './useSensitivityState';

const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '10px', paddingLeft: '20px' },
  percentiles: { width: '190px' },
  color: {
    width: '32px',
    height: '24px',
    boxSizing: 'border-box',
    padding: '2px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

/**
 * The page state is passed down whole; the parts below pick from it what they need.
 */
interface StateProps {
  state: SensitivityState;
}

/** Whether the target of the page takes numbers. */
export function isNumericTarget({ choices, candidates }: SensitivityState): boolean {
  // The node is looked for within its network, as an id is matched there and not across the model.
  // If the network or the node is not found, the answer is false, so a page without a target is
  // treated like one with a discrete target.
  const home = candidates.scope.netById.get(choices.targetNetwork);
  const target = home?.nodes.find(({ id }) => id === choices.target);
  return !!target && isContinuousNode(target);
}

/** Names what stands there while it is closed. */
export function optionsText(state: SensitivityState): string {
  if (!isNumericTarget(state)) return 'colours, clipping';
  // Shows the parsed list instead of the typed text, so the user sees how the entry was
  // understood.
  return `P ${parsePercentiles(state.choices.percentiles).join(', ')}`;
}

/** What the report shows of the target, and in which colours. */
export function SensitivityOptions({ state }: StateProps) {
  const styles = useStyles();
  // Whether the fold is open is held in the page state, so it can be read and set from outside
  // this component.
  const { optionsOpen, setOptionsOpen } = state;
  return (
    <Disclosure closed="Options" aside={optionsText(state)} isOpen={optionsOpen} onToggle={setOptionsOpen}>
      <div className={styles.part}>
        {isNumericTarget(state) && <Percentiles state={state} />}
        <ChartColors />
        <Clipping state={state} />
      </div>
    </Disclosure>
  );
}

/**
 * Stores the raw text at each keystroke and leaves the parsing to those who read it. Parsing here
 * would rewrite a half-typed entry, such as one that ends in a comma, under the cursor. The
 * presets are stored as text in the same way.
 */
function Percentiles({ state: { choices, change, fixed } }: StateProps) {
  const styles = useStyles();
  return (
    <div>
      <Chooser label="Percentiles (curve bands)">
        <Input
          size="small"
          className={styles.percentiles}
          aria-label="Percentiles"
          placeholder={PERCENTILE_PRESETS[0]}
          value={choices.percentiles}
          disabled={fixed}
          onChange={(_, { value }) => change({ percentiles: value })}
        />
        {PERCENTILE_PRESETS.map((preset) => (
          <Button key={preset} size="small" disabled={fixed} onClick={() => change({ percentiles: preset })}>
            {preset}
          </Button>
        ))}
      </Chooser>
      <MutedText>Mean, median, variance and std dev are always computed.</MutedText>
    </div>
  );
}

/** The colours are settings of the application, so that they can be changed beside a locked result too. */
function ChartColors() {
  const up = useModelStore((state) => state.tornadoColorUp);
  const down = useModelStore((state) => state.tornadoColorDown);
  // The setter is taken without subscribing; the two colours above are what this component has to
  // follow.
  const { setTornadoColors } = useModelStore.getState();
  // The setter takes both colours at once, so each field passes its new one along with the current
  // value of the other.
  return (
    <div>
      <Chooser label="Chart colours">
        <ColorField
          name="Primary chart colour"
          tip="Primary — the mutual-information bars, the sensitivity charts, and the above-baseline half of the tornado"
          color={up}
          onChange={(color) => setTornadoColors(color, down)}
        />
        primary
        <ColorField
          name="Tornado below-baseline colour"
          tip="Below baseline — the tornado’s below-baseline half only"
          color={down}
          onChange={(color) => setTornadoColors(up, color)}
        />
        tornado below baseline
        <AppTooltip content="Restore the default colours" relationship="description">
          <Button size="small" onClick={() => setTornadoColors(TORNADO_UP_COLOR, TORNADO_DOWN_COLOR)}>
            Reset to default
          </Button>
        </AppTooltip>
      </Chooser>
      <MutedText>
        The primary colour applies across the tornado, mutual information and sensitivity charts; the second
        colour is only the tornado’s below-baseline half.
      </MutedText>
    </div>
  );
}

/**
 * The name is the accessible label of the bare colour box; the tip adds which parts of the charts
 * it affects.
 */
interface ColorFieldProps {
  name: string;
  tip: string;
  color: string;
  onChange(color: string): void;
}

/**
 * The native colour input holds its value as lowercase hex, so the stored colour is lowered to
 * match it. React fires `onChange` while the user is still moving in the picker, so a change can
 * arrive many times before it is closed.
 */
function ColorField({ name, tip, color, onChange }: ColorFieldProps) {
  return (
    <AppTooltip content={tip} relationship="description">
      <input
        type="color"
        aria-label={name}
        className={useStyles().color}
        value={color.toLowerCase()}
        onChange={(event) => onChange(event.target.value)}
      />
    </AppTooltip>
  );
}

function Clipping({ state: { choices, change, fixed } }: StateProps) {
  // The name of the field is also the key under which it is stored, so one helper serves both
  // ends. A value that is not finite is refused by `ok`, and an accepted one goes through
  // `clampPercent` before it is stored.
  const field = (name: 'clipFrom' | 'clipTo', label: string) => (
    <DecimalInput
      ariaLabel={label}
      value={choices[name]}
      ok={Number.isFinite}
      onCommit={(value) => change({ [name]: clampPercent(value) })}
      disabled={fixed}
    />
  );
  return (
    <Disclosure closed="Advanced — tornado clipping (percentile)">
      <Chooser label="Percentiles of each input between which its bar is read">
        Clip from {field('clipFrom', 'Clip from')} to {field('clipTo', 'Clip to')}
      </Chooser>
    </Disclosure>
  );
}
