/*
 * Shows which engine the model runs on and lets the user set it for all networks at once. Two
 * views of the model are kept side by side: its own default mode, and the mode that results once
 * networks with their own engine are counted in. The segments light up by the second, while the
 * label of the reset and the settings popover follow the first. Both are derived in one selector,
 * and a click goes back through the store, which makes the selector run again.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useShallow } from 'zustand/react/shallow';
import type { Model } from '../../../common/document/documentTypes';
import { type EngineMix, engineMix, engineTitle } from '../../../common/document/engineChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { ENGINE_MODES, type EngineMode, engineModeOf } from '../../model/store/engineModes';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { EngineDefaultsPopover } from './EngineDefaultsPopover';

/**
 * Typed as a record over the modes, so a mode added to EngineMode doesn't compile until it has a
 * tip here.
 */
const MODE_TIPS: Record<EngineMode, string> = {
  dd: 'Dynamic Discretisation — discretised inference; accuracy set by the convergence tolerance in Model settings.',
  tpx: 'TRAVEX — exact where it can be, sampled elsewhere; cross-network links act by their type.',
  'tpx+': 'TRAVEX with all networks folded into ONE joint calculation (combine all networks).',
};

const NOTHING_TO_COMBINE = 'No cross-network links — nothing to combine, so this is the same as TRAVEX.';

const useStyles = makeStyles({
  group: {
    display: 'inline-flex',
    flexShrink: 0,
    height: '26px',
    boxSizing: 'border-box',
    overflow: 'hidden',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
  },
  mixed: { border: '1px solid var(--colorBrandStroke1)' },
  badge: {
    padding: '0 7px',
    alignSelf: 'center',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
  },
  part: {
    minWidth: 0,
    height: '24px',
    padding: '0 7px',
    border: 'none',
    borderRadius: 0,
    fontSize: '12px',
    lineHeight: '16px',
    fontWeight: 400,
    whiteSpace: 'nowrap',
    ':not(:first-child)': { borderLeft: '1px solid var(--colorNeutralStroke2)' },
  },
  // A narrow row has no room for all: "→ all" brings them back.
  choiceBesideMixed: { display: 'var(--mixed-engine-choices, inline-flex)' },
  chosen: {
    '&&, &&:hover': {
      background: 'var(--colorBrandBackground2)',
      color: 'var(--colorBrandForeground1)',
      fontWeight: 600,
    },
  },
});

/** Chooses the engine of the whole model. */
export function EngineSelector() {
  const styles = useStyles();
  // The selector builds a new object on each call. Without the shallow comparison every store
  // update would look like a change, and the control would render again for edits that don't
  // concern it.
  const { shown, ofModel, combines, tip } = useModelStore(useShallow(engineFacts));
  const name = engineTitle(ofModel);
  const { clearAllEngineOverrides } = useModelStore.getState();
  return (
    <AppTooltip content={tip && <MultilineText text={tip} />} relationship="description">
      {/* biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls */}
      <div
        role="group"
        aria-label={
          shown === 'mixed'
            ? `Calculation engine — MIXED (default ${name})`
            : `Calculation engine — currently ${engineTitle(shown)}`
        }
        className={mergeClasses(styles.group, shown === 'mixed' && styles.mixed)}
      >
        {shown === 'mixed' && <span className={styles.badge}>Mixed</span>}
        {ENGINE_MODES.map((mode) => {
          // Combining needs a link between two networks. Without one the segment is disabled but
          // stays focusable, so its tip can explain why.
          const isSame = mode === 'tpx+' && !combines;
          return (
            <AppTooltip
              key={mode}
              content={isSame ? NOTHING_TO_COMBINE : MODE_TIPS[mode]}
              relationship="description"
            >
              <Button
                appearance="subtle"
                size="small"
                aria-pressed={mode === shown}
                disabledFocusable={isSame}
                className={mergeClasses(
                  styles.part,
                  mode === shown && styles.chosen,
                  shown === 'mixed' && styles.choiceBesideMixed,
                )}
                onClick={() => chooseMode(mode)}
              >
                {engineTitle(mode)}
              </Button>
            </AppTooltip>
          );
        })}
        {shown === 'mixed' && (
          <AppTooltip
            content={`Apply the default (${name}) to ALL networks — clears every per-network engine pin so the run is uniform again.`}
            relationship="description"
          >
            <Button
              appearance="subtle"
              size="small"
              className={styles.part}
              onClick={clearAllEngineOverrides}
            >
              → all
            </Button>
          </AppTooltip>
        )}
        <EngineDefaultsPopover mode={ofModel} className={styles.part} />
      </div>
    </AppTooltip>
  );
}

/** All that the control shows, as plain values: most changes of the model change none of them. */
function engineFacts({ model, particle }: StoreState) {
  // The mix is judged over the networks, ofModel by the model's default alone. They can differ,
  // which is why both are returned.
  const mix = engineMix(model, particle);
  const ofModel = engineModeOf(model, particle);
  const shown = shownMode(mix, ofModel);
  return { shown, ofModel, combines: hasCrossLinks(model), tip: tipOf(mix, shown, ofModel) };
}

/**
 * A link whose two ends lie in the same network doesn't count, and a model without a list of links
 * has none.
 */
function hasCrossLinks({ links = [] }: Model) {
  return links.some(({ sourceNetwork, targetNetwork }) => sourceNetwork !== targetNetwork);
}

/**
 * Reduces the mix to the one segment to light, or to 'mixed', which lights none. The tests run
 * from the strongest claim to the weakest, so their order matters.
 */
function shownMode(
  { combineAll, mixed, particle, perNetwork }: EngineMix,
  ofModel: EngineMode,
): EngineMode | 'mixed' {
  // Comes before the test for mixed: when all networks are combined into one calculation,
  // differing engines of single networks don't show.
  if (combineAll) return 'tpx+';
  if (mixed) return 'mixed';
  // Without networks there is nothing to judge by, so the default stands.
  if (!perNetwork.length) return ofModel;
  // From here on the networks agree, and their engine is shown even against the default: with
  // particle true and ofModel 'dd', the 'tpx' segment lights up while the popover still edits the
  // 'dd' settings.
  return particle ? 'tpx' : 'dd';
}

/** Also takes away the engines that single networks were given. */
function chooseMode(mode: EngineMode) {
  // The switch is skipped when the model already has this mode, but the overrides are cleared in
  // either case. Clicking the default's own segment in a mixed model therefore still makes it
  // uniform.
  const { model, particle, switchEngineMode, clearAllEngineOverrides } = useModelStore.getState();
  if (mode !== engineModeOf(model, particle)) switchEngineMode(mode);
  clearAllEngineOverrides();
}

/**
 * Explains only what the lit segment can't tell: which network runs on what when they differ, or
 * that the common engine comes from pins.
 */
function tipOf({ perNetwork }: EngineMix, shown: EngineMode | 'mixed', ofModel: EngineMode) {
  if (shown === 'mixed') {
    const list = perNetwork.map(({ name, engine }) => `${name}: ${engineTitle(engine)}`);
    return `Mixed engines — ${list.join(' · ')}.\nNetworks are pinned individually. Click a segment (or “→ all”) to make the whole model that engine.`;
  }
  // One pinned network is enough for the explanation; with none, the segments already say it all.
  if (!perNetwork.some(({ pinned }) => pinned)) return '';
  return `Every network runs on ${engineTitle(shown)} (set by per-network pins, not the model default of ${engineTitle(ofModel)}). Click a segment to set the whole model.`;
}
