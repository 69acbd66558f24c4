/*
 * Shows how a network was calculated, and how precisely, for a chosen case. Dynamic networks that
 * are not unrolled go to a table of their own; the others get the full card. There one facts
 * object is derived from model, network and case, and its engine decides what follows: a prompt
 * without results, a convergence table for DD, particle figures for TRAVEX, and the terms that
 * match. The case picked here is local state and leaves the store's active case alone.
 */
import { Button, makeStyles, Select } from '@fluentui/react-components';
import { Fragment, useEffect, useMemo, useRef, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import {
  effectiveEngine,
  engineTitle,
  isCombineAll,
  isDynamicNetwork,
  resolvedNetworkEngine,
  TPX_COMBINED_BADGE,
} from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { counted } from '../../../common/text/countTexts';
import { type AccuracyDisplay, accuracyDisplayLabel } from '../../engine/figures/figureAccuracy';
import { precisionLadderOffer } from '../../engine/figures/precisionLadder';
import { calculationModeWords } from '../../engine/routes/calculationModes';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { useLasting } from '../../kit/blocks/useLasting';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { exactWord, isExactThroughout } from '../../model/cases/figureExactness';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSelector } from '../../widgets/pickers/CaseSelector';
import { DbnHowCalculatedTable } from '../dynamicReport/DbnHowCalculatedTable';
import { PrecisionCard } from '../precision/PrecisionCard';
import { particleDiagnosticsTsv } from '../precision/particleDiagnosticsTsv';
import { useCalculationBusy } from '../run/useCalculationBusy';
import {
  ConvergenceTable,
  FactLine,
  hasEntropyErrors,
  NodeFiguresTable,
  ObservationSurpriseList,
} from './CalcCardTables';
import { type CalcCardFacts, calcCardFacts, convergenceRows } from './calcCardRows';
import {
  ACCURACY_DISPLAY_TIP,
  ENTROPY_ERROR_TERMS,
  ENTROPY_TERMS,
  evidenceRow,
  networkPrecisionText,
  observationsRow,
  PARTICLE_TERMS,
  PRECISION_ROW_TIP,
  pairingRow,
  particlesRow,
  replicatesRow,
} from './calcCardTexts';
import { NetworkCalcSettings } from './NetworkCalcSettings';
import { PrecisionRunButtons } from './RunToPrecisionCard';

const COPIED_MS = 1500;

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '10px', fontSize: '12px', lineHeight: '16px' },
  top: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  tag: {
    padding: '0 6px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '18px',
  },
  combined: { color: 'var(--colorBrandForeground1)', fontWeight: 600 },
  part: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  title: { fontWeight: 600 },
  choice: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: '8px',
    minHeight: '30px',
  },
});

interface NetworkCardProps {
  networkId: string;
  /** In a window of its own the lists are as long as they need. */
  floating?: boolean;
}

/** How a network was calculated. */
export function NetworkCalcCardSwitch({ networkId, floating = false }: NetworkCardProps) {
  // Looked up by id from the store, so the card empties itself when its network is no longer in
  // the model.
  const network = useModelStore(({ model }) => networkById(model, networkId));
  if (!network) return null;
  return isDynamicNetwork(network) && !network.unrolledFrom ? (
    <DynamicNetworkCalcCard network={network} />
  ) : (
    <NetworkCalculationCard network={network} floating={floating} />
  );
}

function DynamicNetworkCalcCard({ network }: { network: Network }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const latest = useModelStore(({ dbnResults }) => entryOf(dbnResults, network.id)?.result);
  // A result held in the store wins over the one kept on the network. The latter still fills the
  // card when the store has none; with neither, the card asks for a calculation.
  const result = latest ?? network.dbnResult?.result;
  return result ? (
    <div className={styles.card}>
      <span>Engine: the particle engine's dynamic-network route.</span>
      <DbnHowCalculatedTable network={network} result={result} model={model} />
    </div>
  ) : (
    <MutedText>Not calculated yet. Calculate, or use Calculate on the network's time bar.</MutedText>
  );
}

function NetworkCalculationCard({ network, floating }: { network: Network; floating: boolean }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const calculating = useLasting(useCalculationBusy());
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  // Another network begins with the active case again.
  const [picked, setPicked] = useState({ networkId: '', caseId: '' });
  // A pick counts only for the network it was made in and while its case still exists; otherwise
  // the active case is used. Keeping the network id beside the pick does this without an effect
  // that resets the state, so no render shows the new network with the old pick.
  const dataSet =
    (picked.networkId === network.id && caseById(model, picked.caseId)) || caseById(model, activeCaseId);
  // The tables, the engine tag and the terms below share these facts. The memo compares the three
  // objects by identity, so a change made inside the same object would not be seen.
  const facts = useMemo(() => calcCardFacts(model, network, dataSet), [model, network, dataSet]);
  const { diagnostics, engine, particles } = facts;
  const allExact = isExactThroughout(model, dataSet, network.id);
  const word = exactWord(dataSet, network.id);
  // The offer receives the exactness word only when the whole network is exact, and a falsy value
  // otherwise. Whether the case is calculated follows from the engine, which the facts leave unset
  // without results.
  const offer = precisionLadderOffer(model.settings?.particle, particles, diagnostics.relCi, {
    calculated: !!engine,
    exact: allExact && word,
    calculating,
  });
  // The mode recorded with the routing comes first and the plain field is the fallback. A mode
  // other than sampled, auto or exact gets no tag.
  const mode = diagnostics.routing?.calculationMode ?? diagnostics.calculationMode;
  return (
    <div className={styles.card}>
      <div className={styles.top}>
        <CaseSelector
          value={dataSet?.id ?? ''}
          onChange={(caseId) => setPicked({ networkId: network.id, caseId })}
        />
        {isBuilding && engine === 'particle' && (
          <PrecisionRunButtons
            offer={offer}
            allExact={allExact}
            exactTip={`Nothing to run: every figure in this network is ${word}.`}
            tip="Run the whole model with more particles until a precision rule is met: the whole model, or one figure of this network (also on the Calculate menu)."
            preset={{ network: network.id }}
          />
        )}
        <CopyDiagnosticsButton
          disabled={!engine}
          text={() => particleDiagnosticsTsv(model, dataSet, network.id)}
        />
        <EngineTag facts={facts} />
        {mode && ['sampled', 'auto', 'exact'].includes(mode) && (
          <span className={styles.tag}>Calculated: {calculationModeWords(mode)}</span>
        )}
      </div>
      {diagnostics.routing && <PrecisionCard />}
      {isBuilding && <NetworkCalcSettings network={network} hint={offer.hint} />}
      <section className={styles.part} aria-label="Calculation diagnostics">
        <span className={styles.title}>Calculation diagnostics</span>
        <EngineBoundaryNote network={network} />
        {!engine && <MutedText>No results for this case yet — calculate the model.</MutedText>}
        {engine === 'dd' && <ConvergenceTable facts={facts} floating={floating} />}
        {engine === 'particle' && <ParticleDiagnostics facts={facts} floating={floating} />}
        {engine && <Terms facts={facts} />}
      </section>
    </div>
  );
}

/**
 * Takes the text as a function, so the table is put together on a click and not at each render.
 */
function CopyDiagnosticsButton({ disabled, text }: { disabled: boolean; text(): string }) {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a pending reset when the button goes away, so that it does not set state after
  // unmounting.
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async () => {
    try {
      // The label changes only once the browser confirms the write. A refused clipboard, or an
      // error while the text is built, ends in the catch, which logs it and returns before Copied
      // is claimed.
      await navigator.clipboard.writeText(text());
    } catch (error) {
      console.warn('[copy diagnostics]', error);
      return;
    }
    setCopied(true);
    // Restarts the countdown on a repeated click: clicks at 0 and 1,000 ms bring Copy back at
    // 2,500 ms. Without this the first timer would cut the second message short at 1,500 ms.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), COPIED_MS);
  };
  return (
    <AppTooltip
      relationship="description"
      content="Copy this network's calculation diagnostics as tab-separated text (paste into a spreadsheet)"
    >
      <Button size="small" disabledFocusable={disabled} onClick={copy}>
        {copied ? 'Copied' : 'Copy'}
      </Button>
    </AppTooltip>
  );
}

function EngineTag({ facts: { model, engine } }: { facts: CalcCardFacts }) {
  const styles = useStyles();
  // Unless everything is combined, the tag names the engine behind the shown case's results, or a
  // dash without results. In a combined model the badge stands there even before a calculation.
  if (!isCombineAll(model))
    return <span className={styles.tag}>engine: {engine ? engineTitle(engine) : '—'}</span>;
  return (
    <AppTooltip
      relationship="description"
      content="TRAVEX+ — all networks combined into one TRAVEX calculation"
    >
      <span className={styles.tag}>
        engine: <span className={styles.combined}>{TPX_COMBINED_BADGE}</span>
      </span>
    </AppTooltip>
  );
}

/** Inputs that come from networks on the other engine. */
function EngineBoundaryNote({ network }: { network: Network }) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const inputs = foreignInputs(model, network, particle);
  if (!inputs.length) return null;
  return (
    <span>
      {`${counted(inputs.length, 'input')} fed across an engine boundary (`}
      {inputs.map(({ node, source, engine }, i) => (
        <Fragment key={`${node} ${source}`}>
          {i > 0 && ', '}
          <b>{node}</b>
          {` ← ${source} · ${engineTitle(engine)}`}
        </Fragment>
      ))}
      ).
      {inputs.some(({ engine }) => engine === 'particle') &&
        ' A value passed from a sampled (TRAVEX) source carries particle sampling error across the seam.'}
    </span>
  );
}

/**
 * Lists the links into this network whose source runs on another engine, one entry per link. A DD
 * network fed by a source on particles gives an entry with the input's name, the source's name and
 * particle; a source that is on DD too gives none.
 */
function foreignInputs(model: Model, network: Network, particle: boolean) {
  const own = resolvedNetworkEngine(model, network, particle);
  return (model.links ?? []).flatMap(({ sourceNetwork, targetNetwork, targetNode }) => {
    const source = targetNetwork === network.id ? networkById(model, sourceNetwork) : undefined;
    // In a combined model the source is given this network's own engine, so nothing counts as
    // foreign and the note disappears.
    const engine = source && (isCombineAll(model) ? own : effectiveEngine(source, particle, model));
    // Drops links into other networks, links whose source network is not found, and links without
    // a change of engine; flatMap removes the empty arrays.
    if (!source || !engine || engine === own) return [];
    const node = network.nodes.find(({ id }) => id === targetNode)?.name || targetNode;
    return { node, source: source.name || source.id, engine };
  });
}

interface DiagnosticsProps {
  facts: CalcCardFacts;
  floating: boolean;
}

/**
 * Optional rows are left out when the run recorded nothing for them. Log evidence is compared with
 * undefined instead of being tested for truth, because 0 is a proper value, the log of 1.
 */
function ParticleDiagnostics({ facts, floating }: DiagnosticsProps) {
  const display = useModelStore((state) => state.accuracyDisplay);
  const { network, dataSet, diagnostics, particles, raised, ceiling, observed } = facts;
  // The default of 0 serves only the test for at least 2 replicates. networkPrecisionText gets the
  // recorded value, so there a missing count stays undefined.
  const { logEvidence, replicates = 0, evidenceGroups, pairing, observationSurprise } = diagnostics;
  const word = exactWord(dataSet, network.id);
  const precision = networkPrecisionText(diagnostics, display, diagnostics.replicates, particles, word);
  // True when at least one observed node of this network is continuous, so that the evidence
  // includes a number and not just states.
  const observesNumber = network.nodes.some((node) => observed.has(node.id) && isContinuousNode(node));
  // Without a recorded count nothing is said to differ. A run of 4,000 particles under a ceiling
  // of 16,000 does differ.
  const differs = diagnostics.particles !== undefined && particles !== ceiling;
  return (
    <>
      <div>
        {logEvidence !== undefined && (
          <FactLine {...evidenceRow(logEvidence, dataSet?.observations.length ?? 0, observesNumber)} />
        )}
        <FactLine {...particlesRow({ particles, raised, ceiling, differs })} />
        {replicates >= 2 && <FactLine {...replicatesRow(replicates, particles)} />}
        <AccuracyDisplayChoice />
        {precision && <FactLine label="Precision" value={precision} tip={PRECISION_ROW_TIP} />}
        {evidenceGroups !== undefined && <FactLine {...observationsRow(diagnostics)} />}
        {pairing && pairing.total > 0 && <FactLine {...pairingRow(pairing)} />}
      </div>
      {observationSurprise && <ObservationSurpriseList surprise={observationSurprise} network={network} />}
      <NodeFiguresTable facts={facts} floating={floating} />
    </>
  );
}

function AccuracyDisplayChoice() {
  const styles = useStyles();
  // Kept in the store and not per network or case; the precision row reads the same value and
  // changes with it.
  const display = useModelStore((state) => state.accuracyDisplay);
  return (
    <div className={styles.choice}>
      <AppTooltip relationship="description" content={ACCURACY_DISPLAY_TIP}>
        <span>
          <MutedText>Precision shown as</MutedText>
        </span>
      </AppTooltip>
      <Select
        size="small"
        aria-label="Precision shown as"
        value={display}
        onChange={(_, { value }) => useModelStore.getState().setAccuracyDisplay(value as AccuracyDisplay)}
      >
        <option value="interval">{accuracyDisplayLabel('interval')} (±)</option>
        <option value="se">Standard error</option>
      </Select>
    </div>
  );
}

function Terms({ facts }: { facts: CalcCardFacts }) {
  // Rendered only once an engine is known, so whatever is not a particle run is DD here. For DD
  // the choice depends on whether the convergence rows carry entropy errors, so that the terms
  // explain just the figures on show.
  const terms =
    facts.engine === 'particle'
      ? PARTICLE_TERMS
      : hasEntropyErrors(convergenceRows(facts))
        ? ENTROPY_ERROR_TERMS
        : ENTROPY_TERMS;
  return (
    <FoldedPart title="What do these mean?">
      {terms.map(([term, meaning]) => (
        <span key={term}>
          <b>{term}</b> — {meaning}
        </span>
      ))}
    </FoldedPart>
  );
}
