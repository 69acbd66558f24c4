/*
 * Builds the settings part of a network's calculation card: a button to the settings that apply,
 * the engine picker, a note on mixed engines, and a warning about a costly junction tree. Most of
 * it depends on the engine the network resolves to, worked out from the model, the network and the
 * model-wide particle flag. The picker writes a pin into the network's settings, and the store
 * change re-renders the rest. The warning takes another path: an effect sends the model for
 * inspection after a short pause and keeps the verdict in local state.
 */
import { Button, makeStyles, Select } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { EngineName, Model, Network } from '../../../common/document/documentTypes';
import {
  engineMix,
  engineTitle,
  isCombineAll,
  particleOnlyReason,
  resolvedNetworkEngine,
  simulationNodeCount,
} from '../../../common/document/engineChoice';
import { DEFAULT_PARTICLE_COUNT } from '../../../common/document/particleSettings';
import { inspectJunctionTrees } from '../../engine/client/junctionTreeInspection';
import {
  ESTIMATE_SIM_NODE_STATES,
  type FeasibilityVerdict,
  judgeJunctionTreeFeasibility,
} from '../../engine/planning/junctionTreeFeasibility';
import { FoldedNote } from '../../kit/blocks/FoldedNote';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '8px' },
  head: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', fontWeight: 600 },
  note: {
    padding: '6px 8px',
    borderRadius: '4px',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorNeutralForeground1)',
  },
  row: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: '8px' },
  advice: { display: 'flex', gap: '6px', whiteSpace: 'pre-wrap' },
  icon: { flexShrink: 0, fontSize: '16px' },
});

/**
 * Held without calling it, so store() in a click handler reads the state of that moment, and the
 * components need no subscription to the actions.
 */
const store = useModelStore.getState;

/** Which engine calculates the network, and the way to its settings. `hint`: what a run to precision would do. */
export function NetworkCalcSettings({ network, hint }: { network: Network; hint: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const isParticle = resolvedNetworkEngine(model, network, particle) === 'particle';
  const combined = isCombineAll(model);
  // Advice is sought only when this network resolves to DD and the model's default is DD as well.
  // A network pinned to DD under a TRAVEX default therefore gets none.
  const advice = useTreeAdvice(model, network, !isParticle && !particle);
  const count = model.settings?.particle?.count ?? DEFAULT_PARTICLE_COUNT;
  return (
    <section className={styles.part} aria-label="Settings">
      <div className={styles.head}>
        Settings
        {isParticle ? (
          <AppTooltip
            relationship="description"
            content="Open Model settings — TRAVEX run mode, particle count and seed are set model-wide"
          >
            <Button size="small" onClick={() => store().setSettingsOpen('model')}>
              Model settings
            </Button>
          </AppTooltip>
        ) : (
          <AppTooltip
            relationship="description"
            content="Open Network settings — DD convergence can be set per network"
          >
            <Button size="small" onClick={() => store().setSettingsOpen('network', network.id)}>
              Network settings
            </Button>
          </AppTooltip>
        )}
      </div>
      {combined && (
        <div className={styles.note}>
          <b>TRAVEX+ — Combine everything is on.</b> The whole model is solved as one <b>TRAVEX</b>{' '}
          calculation, so every network runs on TRAVEX — the per-network engine below is overridden. Particle
          count and accuracy target are pooled across networks (largest count, tightest target).
        </div>
      )}
      <EngineChoice network={network} />
      <EngineMixNote network={network} />
      {advice && (
        <div
          className={styles.advice}
          style={{
            color:
              advice.level === 'block'
                ? 'var(--colorStatusDangerForeground1)'
                : 'var(--colorStatusWarningForeground1)',
          }}
        >
          <WarningRegular className={styles.icon} aria-hidden />
          <span>{advice.message}</span>
        </div>
      )}
      <MutedText>
        <FoldedNote>
          {isParticle
            ? `Calculate runs ${count.toLocaleString('en-GB')} particles and shows the precision beside every statistic. Run to precision tightens one figure, or the whole model: ${hint} The precision and the maximum are set in Run to precision.`
            : 'Runs on Dynamic Discretisation — accuracy is set by the discretisation convergence in Model settings.'}
        </FoldedNote>
      </MutedText>
    </section>
  );
}

/** The network follows the model, or is pinned to an engine. */
function EngineChoice({ network }: { network: Network }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  // A reason means that only TRAVEX can take this network. It goes before the combine setting,
  // both in the tooltip and in the text of the locked list.
  const reason = particleOnlyReason(model, network);
  const combined = isCombineAll(model);
  // Undefined while the network follows the model, which the list shows as its empty option.
  // Choosing that option hands the store undefined rather than an empty string.
  const pinned = network.settings?.engine;
  const byModel = `Model default (${particle ? 'TRAVEX' : 'DD'})`;
  // Any text here locks the list: it becomes the sole option and the value is held empty, so an
  // existing pin stays in the settings but is not shown.
  const fixed = reason ? 'TRAVEX only' : combined ? 'TRAVEX+ (all networks combined)' : undefined;
  const other: EngineName = particle ? 'dd' : 'particle';
  // A pin that says what the model says anyway is shown, too.
  const engines = pinned && pinned !== other ? [other, pinned] : [other];
  return (
    <div className={styles.row}>
      <AppTooltip
        relationship="description"
        content={
          reason ??
          (combined
            ? "Overridden by 'Combine all networks' in Model settings — the whole model runs as one TRAVEX calculation. Turn that off to choose a per-network engine."
            : "Which engine THIS network runs on. 'Model default' follows the model's engine (set in Model settings); or pin this network to TRAVEX or DD to override it. Linked networks pass results across an engine boundary (a fused group is single-engine).")
        }
      >
        <span>Engine</span>
      </AppTooltip>
      <Select
        size="small"
        aria-label="Engine of the network"
        disabled={!!fixed}
        value={fixed ? '' : (pinned ?? '')}
        onChange={(_, { value }) =>
          store().setNetworkSettings({ engine: (value || undefined) as EngineName | undefined }, network.id)
        }
      >
        <option value="">{fixed ?? byModel}</option>
        {!fixed &&
          engines.map((engine) => (
            <option key={engine} value={engine}>
              {engineTitle(engine, 'inFull')}
            </option>
          ))}
      </Select>
    </div>
  );
}

/** The networks run on different engines. */
function EngineMixNote({ network }: { network: Network }) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const { mixed, dd, particle: onParticles, perNetwork } = engineMix(model, particle);
  if (!mixed) return null;
  const own = perNetwork.find(({ id }) => id === network.id)?.engine ?? 'dd';
  return (
    <AppTooltip
      relationship="description"
      content={perNetwork.map(({ name, engine }) => `${name}: ${engineTitle(engine)}`).join(' · ')}
    >
      <span>
        Mixed-engine run — this network: <b>{engineTitle(own)}</b>. Across the model: {dd} DD · {onParticles}{' '}
        TRAVEX. The toolbar shows only the default.
      </span>
    </AppTooltip>
  );
}

/** To send a large model takes a while, and edits follow one another. */
const ASK_AFTER_MS = 300;

/** Warns when the network's junction tree would be slow or too large. The engine is asked when the structure changes. */
function useTreeAdvice(model: Model, network: Network, applies: boolean): FeasibilityVerdict | null {
  // Null stands for everything but a warning: not applicable, still waiting, failed, or judged ok.
  // The card shows nothing in all four cases.
  const [advice, setAdvice] = useState<FeasibilityVerdict | null>(null);
  // An empty signature means there is nothing to ask, because advice does not apply or the network
  // has no simulation nodes. The signature covers the whole model, so a node added to another
  // network asks again too.
  const structure = applies && simulationNodeCount(network) ? structureSignature(model) : '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: edits that leave the structure alone change nothing
  useEffect(() => {
    // Drops the old verdict first, so that a warning about the previous structure or network does
    // not stand while the new answer is on its way.
    setAdvice(null);
    if (!structure) return;
    const asked = new AbortController();
    const { signal } = asked;
    const ask = async () => {
      const estimates = await inspectJunctionTrees(model, {
        simNodeStates: ESTIMATE_SIM_NODE_STATES,
        signal,
      });
      const verdict = judgeJunctionTreeFeasibility(estimates, [network.id]);
      // Checked after the await, because an answer that arrives after the clean-up would otherwise
      // overwrite the state of a newer run.
      if (!signal.aborted && verdict.level !== 'ok') setAdvice(verdict);
    };
    // A failed or aborted inspection is swallowed and leaves the advice at null. Two structural
    // edits 100 ms apart start one inspection, 300 ms after the second.
    const timer = setTimeout(() => ask().catch(() => {}), ASK_AFTER_MS);
    return () => {
      clearTimeout(timer);
      asked.abort();
    };
  }, [structure, network.id]);
  return advice;
}

/**
 * Builds the key that decides whether to ask again. A network n1 with 12 nodes, 14 links and 3
 * simulation nodes gives n1#12#14#3, and the networks are joined by a bar. Renaming a node gives
 * the same string, so the effect does not run again.
 */
function structureSignature({ networks }: Model) {
  return networks
    .map((each) => `${each.id}#${each.nodes.length}#${each.links.length}#${simulationNodeCount(each)}`)
    .join('|');
}
