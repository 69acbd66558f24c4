/*
 * Shows, in a floating window, how one network was solved. The store says which network is open;
 * the case is picked locally and falls back to the active one. A dynamic network takes its record
 * from the dynamic result, any other from the diagnostics of the case. A case's record is first
 * checked against the results, then laid out once, and the headline, map, notes and decisions all
 * read that same record and layout. The engine's list of exact kinds arrives later and makes the
 * case view start afresh.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { BranchRegular } from '@fluentui/react-icons';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type { Case, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult, NodeResult, RoutingRecord } from '../../../common/document/resultTypes';
import { getEngineVersion } from '../../engine/routes/engineVersion';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { estimatedInputsNotes, figureExactness, isExactState } from '../../model/cases/figureExactness';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { CaseSelector } from '../../widgets/pickers/CaseSelector';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { DbnHowCalculatedTable } from '../dynamicReport/DbnHowCalculatedTable';
import { speedText } from '../offers/exactRouteSpeeds';
import { setEngineExactKinds } from './computationKinds';
import { RoutingLegend, RoutingMap } from './RoutingMap';
import { type RoutingMapLayout, routingMapLayout } from './routingMapLayout';
import { demoteUnconfirmedExact, isJoinedRecord } from './routingRecords';
import {
  learnedNodeText,
  routeVerdictText,
  routingBoxText,
  routingDecisionLines,
  routingHeadline,
  verifierAlert,
  verifierText,
} from './routingTexts';

/**
 * `minWidth: 0` lets a block shrink below the width of its content inside the flex column.
 * Together with `overflowWrap` it makes long node names and decisions wrap instead of widening the
 * window.
 */
const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '10px', fontSize: '12px', lineHeight: '16px' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  block: { display: 'flex', flexDirection: 'column', gap: '4px', minWidth: 0 },
  title: { display: 'flex', alignItems: 'center', gap: '4px', minHeight: '24px', fontWeight: 600 },
  list: { margin: 0, paddingLeft: '22px', overflowWrap: 'anywhere' },
  alert: { fontWeight: 600 },
  failure: { color: 'var(--colorStatusWarningForeground1)' },
});

/** How the engine solved a network: which parts exactly and by which route, and what it sampled. */
export function RoutingDialog() {
  const wanted = useModelStore((state) => state.routingDialogNetwork);
  const model = useModelStore((state) => state.model);
  // Null means closed. An id that the model doesn't know falls back to the first network, and a
  // model without networks yields undefined, so nothing is drawn.
  const network = wanted === null ? undefined : (networkById(model, wanted) ?? model.networks[0]);
  return network && <OpenRoutingDialog network={network} />;
}

/**
 * For event handlers only: it reads the store at the moment of the call and doesn't subscribe, so
 * a component that must follow a value needs `useModelStore` with a selector.
 */
const store = useModelStore.getState;

function OpenRoutingDialog({ network }: { network: Network }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const dynamicResult = useModelStore((state) => entryOf(state.dbnResults, network.id)?.result);
  // Null until the user picks a case. The pick is local to the open window and outlasts a change
  // of network in it, because the dialog is not keyed by network.
  const [picked, setPicked] = useState<string | null>(null);
  // A count, used below as the key of CaseRouting. The exact kinds live in a module variable that
  // React doesn't watch, and the memo in CaseRouting doesn't list them as a dependency. A new key
  // remounts the view, so the record and layout are worked out again with the new kinds.
  const kinds = useEngineExactKinds();
  // The picked case wins, then the active one, then the first of the model. A picked id that finds
  // no case falls through in the same way. With no cases at all this is undefined, hence the `?.`
  // and the empty value below.
  const dataSet = (picked && caseById(model, picked)) || caseById(model, activeCaseId) || model.dataSets[0];
  // The diagnostics are kept per network within a case, so changing either picker changes the
  // record. Without one the window explains how to get it.
  const record = entryOf(dataSet?.diagnostics, network.id)?.routing;
  // A dynamic network is tested for first, so a routing record in the case's diagnostics is not
  // shown for it.
  return (
    <FloatingWindow
      title="Routing"
      icon={<BranchRegular />}
      initial={{ x: 240, y: 90, w: 640, h: 560 }}
      onClose={() => store().setRoutingDialogNetwork(null)}
    >
      <div className={styles.page}>
        <div className={styles.line}>
          Network
          <NetworkPicker value={network.id} onChange={(id) => store().setRoutingDialogNetwork(id)} />
          {ownCases(model).length > 1 && 'Case'}
          <CaseSelector value={dataSet?.id ?? ''} onChange={setPicked} />
        </div>
        {isDynamicNetwork(network) ? (
          <DynamicRouting network={network} result={dynamicResult} />
        ) : record ? (
          <CaseRouting key={kinds} network={network} dataSet={dataSet} record={record} />
        ) : (
          <span>
            No routing record for this network in the current case. Calculate with the particle engine; the
            engine records how each network was solved.
          </span>
        )}
      </div>
    </FloatingWindow>
  );
}

/** A newer engine may have kinds of exact computation that the page doesn't know. The answer changes with its news. */
function useEngineExactKinds() {
  // A count and not a flag, so that each answer gives a new value and with it a new key.
  const [answers, setAnswers] = useState(0);
  useEffect(() => {
    // Cleared by the cleanup below, so that an answer that arrives after the window has closed
    // sets no state.
    let shown = true;
    getEngineVersion().then((version) => {
      // An engine that names no kinds changes nothing: the built-in table stays in force and no
      // view is remounted.
      if (!version?.routeKinds) return;
      // Done even when the window has closed in the meantime, since the list serves the whole page
      // and not just this window.
      setEngineExactKinds(version.routeKinds);
      if (shown) setAnswers((count) => count + 1);
    });
    return () => {
      shown = false;
    };
  }, []);
  return answers;
}

/**
 * Works from the dynamic result alone, so the case picked above has no effect here. The
 * written-out network is shown only when the result holds one; otherwise the table stands by
 * itself.
 */
function DynamicRouting({ network, result }: { network: Network; result?: DbnResult }) {
  const model = useModelStore((state) => state.model);
  const writtenOut = result?.writtenOutRouting;
  // Comes after the store hook on purpose: React needs the same hooks in the same order on each
  // render, whether or not there is a result yet.
  if (!result)
    return (
      <span>
        This dynamic network has not been calculated yet. Calculate it from its bar; the engine records which
        method solved the step.
      </span>
    );
  // The written-out network keeps its own nodes and links but gets the id of the dynamic network.
  // The suffix tells the two apart, and a network without a name goes by its id.
  const name = `${network.name || network.id} (written out)`;
  return (
    <>
      <DbnHowCalculatedTable network={network} result={result} model={model} />
      {writtenOut && (
        <WrittenOutRouting network={{ ...writtenOut, id: network.id, name }} record={writtenOut.record} />
      )}
    </>
  );
}

/** The network that a dynamic one became, step by step. */
function WrittenOutRouting({ network, record }: { network: Network; record: RoutingRecord }) {
  const layout = useMemo(() => routingMapLayout(network, record), [network, record]);
  // The decisions go through a Set, so a line repeated for several steps is listed once, where it
  // first occurred. Without decisions the Set is simply empty.
  return (
    <>
      <span>The written-out network: {routingHeadline(record, layout)}</span>
      <VerifierLine record={record} />
      <MapWithLegend layout={layout} baseName="Routing map (written out)" />
      <Decisions layout={layout} decisions={[...new Set(record.decisions)]} />
    </>
  );
}

interface CaseRoutingProps {
  network: Network;
  dataSet: Case;
  record: RoutingRecord;
}

/**
 * The record handed in is called `said` because it is only what the engine claimed. Everything
 * below must use the checked `record`, or the text and the map could contradict each other.
 */
function CaseRouting({ network, dataSet, record: said }: CaseRoutingProps) {
  const model = useModelStore((state) => state.model);
  // Record and layout are made in one memo so that they can't drift apart. It is worked out again
  // when the model, case, network or claimed record is replaced.
  const { record, layout } = useMemo(() => {
    // Decides from the reported figures of a node whether they count as exact, by the same rule as
    // `figureExactness` gives elsewhere.
    const isExact = ({ node, summaryStatistics }: NodeResult) =>
      isExactState(figureExactness(model, dataSet, network.id, node, summaryStatistics));
    // Must come before the layout: from the claimed record the map would draw nodes as exact
    // although their results don't bear it out.
    const confirmed = demoteUnconfirmedExact(said, dataSet.results, network.id, isExact);
    return { record: confirmed, layout: routingMapLayout(network, confirmed) };
  }, [model, dataSet, network, said]);
  // Anything but an array counts as no learning, which drops both the block and the special
  // headline.
  const learned = Array.isArray(record.learning) ? record.learning : [];
  // Falls back to the id for a node without a name and for an id that isn't in this network.
  const nameOf = (id: string) => network.nodes.find((node) => node.id === id)?.name || id;
  // The special headline needs both a sampled mode and at least one learning node. With one entry
  // it says "its learning node", with three "its 3 learning nodes"; otherwise the usual headline
  // stands.
  const headline =
    record.mode === 'sampled' && learned.length
      ? `no route took the network as a whole: its data are fitted by its ${learned.length > 1 ? `${learned.length} learning nodes` : 'learning node'}, as below; its other nodes are predictions from them by sampling.`
      : routingHeadline(record, layout);
  // Only chips with a price give a pair, in the order of the chips. An empty list hides the whole
  // block.
  const speeds = layout.chips.flatMap(({ name, speed }) => (speed ? [[name, speedText(speed)]] : []));
  const laws = layout.chips.flatMap(({ name, lawNote }) => (lawNote ? [[name, lawNote]] : []));
  // The note on the joined network comes before the headline because it explains the count there,
  // which can exceed the nodes on the map.
  return (
    <>
      {isJoinedRecord(network, record) && (
        <span>
          Calculated as one joined network with the networks its links fold in: the next line counts that
          joined network's nodes; the verifier and the map show this network's.
        </span>
      )}
      <span>{`Case ${dataSet.id}: ${headline}`}</span>
      {learned.length > 0 && (
        <Block title="Learned from data">
          {learned.map((entry) => (
            <span key={entry.node}>
              <b>{nameOf(entry.node)}</b>
              {learnedNodeText(entry, nameOf)}
              {entry.note && <MutedText> {entry.note}</MutedText>}
            </span>
          ))}
        </Block>
      )}
      {estimatedInputsNotes(network, record).map((note) => (
        <MutedText key={note}>{note}</MutedText>
      ))}
      <MapWithLegend layout={layout} baseName="Routing map" />
      <VerifierLine record={record} dataSet={dataSet} networkId={network.id} />
      {speeds.length > 0 && (
        <Block
          title="Sampled for speed"
          copy={<CopyPairs what="the nodes sampled for speed" head="Sampled for speed" pairs={speeds} />}
        >
          <span>
            An exact route for each was priced at the start of the run and declined on cost against this run's
            budget; the time is that price.
          </span>
          <Pairs pairs={speeds} />
        </Block>
      )}
      {laws.length > 0 && (
        <Block title="Laws" copy={<CopyPairs what="the law notes" head="Note" pairs={laws} />}>
          <Pairs pairs={laws} />
        </Block>
      )}
      <Decisions
        layout={layout}
        decisions={record.decisions ?? []}
        copy={
          <CopyTsvButton
            what="the routing decisions"
            tsv={() =>
              tsvFromRows(
                ['Order', 'Routing decision'],
                routingDecisionLines(layout, record).map((line, i) => [i + 1, line]),
              )
            }
          />
        }
      />
    </>
  );
}

/**
 * The section is labelled by its title alone, so a screen reader doesn't read the copy button as
 * part of the name.
 */
function Block({ title, copy, children }: { title: string; copy?: ReactNode; children: ReactNode }) {
  const styles = useStyles();
  return (
    <section className={styles.block} aria-label={title}>
      <div className={styles.title}>
        {title}
        {copy}
      </div>
      {children}
    </section>
  );
}

/**
 * Only the map is inside the image menu; the layout's notes and the legend follow as ordinary
 * text. `baseName` differs between the written-out map and that of a case.
 */
function MapWithLegend({ layout, baseName }: { layout: RoutingMapLayout; baseName: string }) {
  return (
    <>
      <ChartImageMenu baseName={baseName}>
        <RoutingMap layout={layout} />
      </ChartImageMenu>
      {layout.notes?.map((note) => (
        <MutedText key={note}>{note}</MutedText>
      ))}
      <RoutingLegend />
    </>
  );
}

interface VerifierLineProps {
  record: RoutingRecord;
  /** Of which what went wrong is told, too. */
  dataSet?: Case;
  networkId?: string;
}

/** What the engine's own check expected and found. */
function VerifierLine({ record, dataSet, networkId = '' }: VerifierLineProps) {
  // The hook must stay above the early return, or the number of hooks would change between
  // renders.
  const styles = useStyles();
  const text = verifierText(record.verifier);
  // Without a verifier text nothing is shown, the details of an alert included.
  if (!text) return null;
  // Any alert makes the line bold, and only the level 'failure' adds the warning colour. Without
  // an alert neither class applies and no details follow.
  const alert = verifierAlert(dataSet, networkId);
  return (
    <div className={styles.block}>
      <span className={mergeClasses(!!alert && styles.alert, alert?.level === 'failure' && styles.failure)}>
        {text}
      </span>
      {alert?.details.map((deviation, i) => (
        <MutedText key={i}>{routeVerdictText(deviation)}</MutedText>
      ))}
    </div>
  );
}

/**
 * Each pair is a name and its text. The name is also the React key, so a list should hold one
 * entry per name.
 */
function Pairs({ pairs }: { pairs: string[][] }) {
  return (
    <ul className={useStyles().list}>
      {pairs.map(([name, text]) => (
        <li key={name}>
          <b>{name}</b>: {text}
        </li>
      ))}
    </ul>
  );
}

/**
 * Takes the same pairs as the list on screen, so copy and display agree. The rows are built only
 * when the copy is asked for.
 */
function CopyPairs({ what, head, pairs }: { what: string; head: string; pairs: string[][] }) {
  return <CopyTsvButton what={what} tsv={() => tsvFromRows(['Node', head], pairs)} />;
}

interface DecisionsProps {
  layout: RoutingMapLayout;
  decisions: readonly string[];
  copy?: ReactNode;
}

/**
 * Boxes and decisions share one numbered list: with two boxes the first decision is number 3. The
 * decisions are keyed by position because the same sentence may occur twice in a case's record.
 */
function Decisions({ layout, decisions, copy }: DecisionsProps) {
  const styles = useStyles();
  return (
    <Block title="Routing decisions, in order" copy={copy}>
      <ol className={styles.list}>
        {layout.boxes.map((box) => (
          <li key={box.id}>
            <MutedText>{routingBoxText(box)}</MutedText>
          </li>
        ))}
        {decisions.map((decision, i) => (
          <li key={i}>{decision}</li>
        ))}
      </ol>
    </Block>
  );
}
