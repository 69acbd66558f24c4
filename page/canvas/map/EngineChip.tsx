/*
 * Draws the small button that names the engine in effect for one network and says in its tooltip
 * where that engine comes from. One selector gathers all it needs from the model store, and the
 * rest follows from those values: whether a press may switch, the tooltip, and the label. A press
 * writes the opposite engine into the network's settings, and the same selector then reads it back
 * as a pinned one.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { MouseEvent } from 'react';
import { useShallow } from 'zustand/react/shallow';
import {
  effectiveEngine,
  engineTitle,
  isCombineAll,
  particleOnlyReason,
  TPX_COMBINED_BADGE,
} from '../../../common/document/engineChoice';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  chip: {
    position: 'relative',
    // It is small, and easy to press all the same.
    '::after': { content: '""', position: 'absolute', inset: '-5px -2px' },
    flexShrink: 0,
    padding: '0 4px',
    border: 'none',
    borderRadius: '7px',
    fontFamily: 'inherit',
    fontSize: '9px',
    lineHeight: '14px',
    fontWeight: 700,
    color: 'var(--colorNeutralForeground2)',
    background: 'var(--colorNeutralBackground4)',
    cursor: 'default',
  },
  own: { color: 'var(--colorBrandForeground1)', background: 'var(--colorBrandBackground2)' },
  switches: { cursor: 'pointer' },
});

/** The engine that calculates a network; pressing it pins the other one, where there is a choice. */
export function EngineChip({ networkId }: { networkId: string }) {
  const styles = useStyles();
  // The selector builds a new object on each run, so its fields are compared one by one; without
  // that, each result would count as a change.
  const { combined, only, pinned, engine, editable } = useModelStore(
    useShallow(({ model, particle, usageMode }) => {
      const network = networkById(model, networkId);
      return {
        combined: isCombineAll(model),
        only: particleOnlyReason(model, network),
        pinned: !!network?.settings?.engine,
        engine: effectiveEngine(network, particle, model),
        editable: isBuildMode(usageMode),
      };
    }),
  );
  // The button is only marked with aria-disabled, so it can still be focused and show its tooltip,
  // but it also still receives clicks.
  const canSwitch = editable && !combined && !only;
  const origin = pinned
    ? ` — pinned on this network${editable ? ' (click to switch)' : ''}`
    : ` — inherited from the run engine${editable ? ' (click to pin the other)' : ''}`;
  // A reason that leaves only one engine is told first, even when all networks are combined. The
  // origin is used in the last case alone, where its hint to click needs no further check than
  // build mode.
  const tip = only
    ? `Engine: TRAVEX only. ${only}`
    : combined
      ? 'Engine: TRAVEX+ — overridden by “Combine all networks”: the whole model runs as one TRAVEX calculation. Turn that off in Model settings to choose a per-network engine.'
      : `Engine: ${engine === 'dd' ? 'Dynamic discretisation (DD)' : engineTitle(engine)}${origin}`;
  const switchEngine = (event: MouseEvent) => {
    // Stopped before the check, so that a press that switches nothing does not reach the card
    // either.
    event.stopPropagation();
    if (!canSwitch) return;
    // 'dd' gives 'particle', anything else gives 'dd'. A second press therefore pins the first
    // engine again and does not take the pin away.
    const other = engine === 'dd' ? 'particle' : 'dd';
    useModelStore.getState().setNetworkSettings({ engine: other }, networkId);
  };
  return (
    <DelayedTooltip content={tip}>
      <button
        type="button"
        aria-disabled={!canSwitch}
        className={mergeClasses(
          'nodrag',
          styles.chip,
          (combined || pinned) && styles.own,
          canSwitch && styles.switches,
        )}
        onClick={switchEngine}
      >
        {combined ? TPX_COMBINED_BADGE : engineTitle(engine)}
      </button>
    </DelayedTooltip>
  );
}
