/*
 * Lets the user pick a quantity that several networks have, the networks, an interval level and an
 * optional margin, then compares the networks' estimates and shows the result. The choices live in
 * the page's state and reach the stored analysis only together with a result, so the page keeps
 * comparing the two to tell whether the result shown still answers the present choices. A run
 * reads the networks, stores the finding with the settings it was asked with, and then renames the
 * analysis. Dependent networks, fewer than two networks or a wrong margin prevent a run, while
 * shared data only brings a warning.
 */
import { Checkbox, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AcrossReport } from '../../../common/routes/hypothesisRouteTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { Banner } from '../../kit/blocks/Banner';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { analysisCaseId, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useFollowed } from '../../widgets/useFollowed';
import { Chooser, ChooserRow, PageColumn } from '../blocks/Choosers';
import { isSameSet } from '../particles/useParticlePage';
import { useParticleRead } from '../particles/useParticleRead';
import { assessAnalysisStatus, describeParticleRecalc } from '../run/analysisRunStatus';
import { RunOutcome } from '../run/RunOutcome';
import { AcrossResult } from './AcrossResult';
import { ACROSS_TITLE } from './acrossKind';
import { readAcross } from './acrossRead';
import type { AcrossSettings } from './acrossSettings';
import { dependenceNote, type SharedQuantity, sameDataNote, sharedNodeIds } from './sharedQuantities';

type AcrossAnalysis = AnalysisOf<'acrossNetworks'>;

/**
 * Pairs of the stored fraction and its text, as 0.95 with 95%.
 */
const LEVELS = [0.9, 0.95, 0.99].map((level) => [level, `${100 * level}%`] as const);

/**
 * The stale class fades only the pictures marked as images, so icons without that role and the
 * text stay fully legible.
 */
const useStyles = makeStyles({
  quantity: { minWidth: '240px' },
  margin: { width: '80px', minWidth: 0 },
  stale: { '& svg[role="img"]': { opacity: 0.45 } },
});

/** One quantity that several networks estimate from data of their own. */
export function AcrossNetworksPage({ analysis }: { analysis: AcrossAnalysis }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { settings } = analysis;
  const quantities = sharedNodeIds(model);
  // The list of shared quantities also supplies the default: its first entry is chosen when the
  // settings name no node.
  const choice = useChoice(settings, quantities);
  const { quantity, networkIds, level, margin } = choice;
  // An empty case id also falls through to the first data set, which is why this uses || and not
  // ??.
  const caseId = analysisCaseId(analysis) || model.dataSets[0]?.id || '';
  const read = useParticleRead({ caseId, source: ACROSS_TITLE });
  useSavedSetPickup(model, [caseId], read.caseReady && !read.calcedDD);

  const report: AcrossReport = analysis.data ?? {};
  // A report counts as present with either parameters or states, since a quantity may be compared
  // by its values or by its states.
  const hasReport = !!report.parameters?.length || !!report.states;
  const locked = !!analysis.locked;
  const stale = hasReport && isAnalysisStale(model, analysis);
  // The choices in the form in which settings are stored. The same object is compared with the
  // stored settings, sent to the reading and saved, so the three cannot drift apart. Without a
  // quantity there are no networks either, so no entry with an empty node arises.
  const asked: AcrossSettings = {
    nodes: networkIds.map((network) => ({ network, node: quantity?.node ?? '' })),
    credibleLevel: level,
    margin: margin.value,
    classical: true,
  };
  // During a run the stored settings are still the old ones, so the difference is not reported
  // until the run has ended.
  const isOther = hasReport && !read.running && !isSameComparison(asked, settings);
  const dependence = dependenceNote(model, networkIds);
  // The list of networks is a new array at each render and would defeat the memo below; the joined
  // text stays equal as long as the ids do.
  const compared = networkIds.join('\0');
  // It reads all data.
  const sameData = useMemo(() => sameDataNote(model, compared.split('\0')), [model, compared]);
  // The note on shared data is deliberately absent here, because it warns without preventing a
  // run.
  const ready = networkIds.length >= 2 && !dependence && !margin.isWrong;
  const status = assessAnalysisStatus({ ...read, hasReport, stale, locked, configDirty: isOther, ready });
  // The choosers are shut during a run, so what is on the page stays what is being computed.
  const disabled = locked || read.running;
  // Works with the choices of the render in which it was started. The steps are awaited in turn,
  // so a reading or a storing that fails leaves the title as it was.
  const run = () =>
    void read.run(async (reading) => {
      const found = await readAcross(reading, asked, caseId);
      await reading.store(analysis.id, found, 'tpx', {
        settings: { ...asked, dataSetId: caseId },
        scope: { networkId: '*', scopeNetworkIds: networkIds, dataSetId: caseId },
      });
      // The analysis passed here is the one from before the store, whose label is needed to
      // recognise a title that was given after the earlier result.
      renameAfterQuantity(analysis, found.label);
    }, networkIds);
  return (
    <PageColumn>
      <ChooserRow>
        <Chooser label="Quantity">
          <AppTooltip
            content="The quantity to compare: a node with the same id in two or more networks. The networks' estimates of it are compared."
            relationship="description"
          >
            <Dropdown
              size="small"
              className={styles.quantity}
              aria-label="Quantity"
              disabled={disabled || !quantities.length}
              value={quantity?.name ?? 'choose'}
              selectedOptions={quantity ? [quantity.node] : []}
              onOptionSelect={(_, { optionValue }) => choice.setNode(optionValue ?? '')}
            >
              {quantities.map(({ node, name, networks }) => (
                <Option key={node} value={node} text={name}>
                  <span>{name}</span>
                  <MutedText>
                    {node} · {networks.length} networks
                  </MutedText>
                </Option>
              ))}
            </Dropdown>
          </AppTooltip>
        </Chooser>
        {quantity && (
          <NetworkBoxes {...{ model, quantity, networkIds, disabled }} onChange={choice.setTicked} />
        )}
        <Chooser label="Interval">
          <SegmentedChoice<number>
            ariaLabel="Interval"
            value={level}
            options={LEVELS.map(([value, label]) => [
              value,
              label,
              { tip: 'How much of each posterior the intervals hold.' },
            ])}
            onChange={choice.setLevel}
            disabled={disabled}
          />
        </Chooser>
        <Chooser label="The same if within">
          <AppTooltip
            content="Optional: two values closer than this count as practically the same, and the chance of that is reported. Leave blank not to ask."
            relationship="description"
          >
            <NumberTextInput
              className={styles.margin}
              placeholder="—"
              aria-label="The same if within"
              aria-invalid={margin.isWrong || undefined}
              disabled={disabled}
              value={margin.text}
              onText={choice.setMargin}
            />
          </AppTooltip>
        </Chooser>
        <AnalysisRunBar
          hasResult={hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={!ready || locked}
          emphasis={status.needsAction}
          onRun={run}
          onCancel={read.cancel}
        />
      </ChooserRow>
      {dependence && <Banner intent="warning">{dependence} Choose networks that share nothing.</Banner>}
      {!dependence && sameData && <Banner intent="warning">{sameData}</Banner>}
      {margin.isWrong && <Banner intent="error">The margin must be a number above 0, or blank.</Banner>}
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {!read.running && !read.error && (
        <>
          <StateLine
            {...{ hasReport, locked, stale, isOther }}
            hasQuantity={!!quantities.length}
            isTooFew={networkIds.length < 2}
            result={describeResult(report, settings)}
            chosen={quantity?.name ?? 'this quantity'}
          />
          {read.mustCalc && ready && !locked && !status.swarmOnly && (
            <MutedText>
              Calculate calculates the networks with the particle engine in this case, then compares them.{' '}
              {describeParticleRecalc(model, { scoped: read.notInLastCalc })}
            </MutedText>
          )}
        </>
      )}
      {hasReport && (
        <div className={(stale || isOther) && !locked ? styles.stale : undefined}>
          <AcrossResult analysis={analysis} report={report} />
        </div>
      )}
    </PageColumn>
  );
}

/** What is compared, as it is chosen on the page. It is stored with a result only. */
function useChoice(settings: AcrossSettings, quantities: readonly SharedQuantity[]) {
  // The settings are read only when the page is mounted; later changes to them do not reset this
  // choice.
  const [node, setNode] = useState(settings.nodes?.[0]?.node ?? quantities[0]?.node);
  // An empty list means that nothing was singled out, not that no network is wanted. The second
  // function carries the ticked ids over when networks are renamed.
  const [ticked, setTicked] = useFollowed(
    () => settings.nodes?.map(({ network }) => network) ?? [],
    (ids, renames) => ids.map(renames.networkId),
  );
  // The default of 0.95 must agree with the one in isSameComparison, or a result stored without a
  // level would at once seem to be of other choices.
  const [level, setLevel] = useState(settings.credibleLevel ?? 0.95);
  // Kept as text so that unfinished or wrong input stays in the box as typed.
  const [text, setMargin] = useState(String(settings.margin ?? ''));
  // Undefined when the chosen node is no longer shared, and then no networks count as chosen.
  const quantity = quantities.find((each) => each.node === node);
  const value = typedNumber(text);
  // The networks follow the quantity's own order, and ticked ones that no longer have it drop out.
  // A blank margin is fine and means none; a typed 0 or -1 is wrong, as is text that gives no
  // number.
  return {
    quantity,
    /** None ticked yet: all that have it. */
    networkIds: (quantity?.networks ?? []).filter((id) => !ticked.length || ticked.includes(id)),
    level,
    margin: { text, value, isWrong: !!text.trim() && !((value ?? 0) > 0) },
    setNode(chosen: string) {
      // This calls the state setter from above, not the method itself: a method's name in an
      // object literal is not a variable inside it.
      setNode(chosen);
      // The ticks belonged to the former quantity; cleared, they stand for all networks that have
      // the new one.
      setTicked([]);
    },
    setTicked,
    setLevel,
    setMargin,
  };
}

/**
 * Compares only what changes the answer: networks with their nodes, level and margin. Other
 * settings, such as the plot style, do not make a result count as one of other choices.
 */
function isSameComparison(asked: AcrossSettings, stored: AcrossSettings): boolean {
  // Sets make the order irrelevant: a then b equals b then a. Settings without nodes give an empty
  // set.
  const keysOf = ({ nodes = [] }: AcrossSettings) =>
    new Set(nodes.map(({ network, node }) => `${network} ${node}`));
  return (
    isSameSet(keysOf(asked), keysOf(stored)) &&
    asked.credibleLevel === (stored.credibleLevel ?? 0.95) &&
    asked.margin === stored.margin
  );
}

/**
 * Gives for example "Delay in 3 networks", or the label alone when the settings hold no nodes.
 */
function describeResult({ label = 'other choices' }: AcrossReport, { nodes }: AcrossSettings): string {
  return nodes ? `${label} in ${nodes.length} networks` : label;
}

/** A title that the user wrote stays. */
function renameAfterQuantity({ id, title, data }: AcrossAnalysis, label: string | undefined): void {
  const text = title.trim();
  // A title may be replaced if it is the default one, the label of the earlier result, or ends in
  // the words that are added here. So "Delay across networks" becomes "Success across networks"
  // after a change of quantity, while "My comparison" is kept.
  const isOwn = text !== ACROSS_TITLE && text !== data?.label && !text.endsWith(' across networks');
  if (label && !isOwn) useModelStore.getState().renameAnalysis(id, `${label} across networks`);
}

interface NetworkBoxesProps {
  model: Model;
  quantity: SharedQuantity;
  networkIds: readonly string[];
  disabled: boolean;
  /**
   * Receives the whole new list of ticked networks, not just the one that changed.
   */
  onChange(networkIds: string[]): void;
}

/**
 * Each change rebuilds the list from the quantity's networks, which keeps their order. With a, b
 * and c all counting because none was ticked, unticking b passes on a and c, and from then on the
 * choice is explicit.
 */
function NetworkBoxes({ model, quantity, networkIds, disabled, onChange }: NetworkBoxesProps) {
  return (
    <Chooser label="Networks">
      {quantity.networks.map((id) => (
        <Checkbox
          key={id}
          label={networkById(model, id)?.name || id}
          checked={networkIds.includes(id)}
          // With the last one gone, all would count as chosen.
          disabled={disabled || (networkIds.length === 1 && networkIds[0] === id)}
          onChange={(_, { checked }) =>
            onChange(quantity.networks.filter((each) => (each === id ? checked : networkIds.includes(each))))
          }
        />
      ))}
    </Chooser>
  );
}

interface StateLineProps {
  hasReport: boolean;
  locked: boolean;
  stale: boolean;
  /** The choices are not those of the result. */
  isOther: boolean;
  /**
   * Whether any node is shared at all, not whether one is chosen.
   */
  hasQuantity: boolean;
  isTooFew: boolean;
  /** What the result is of. */
  result: string;
  /** What is chosen now. */
  chosen: string;
}

/** How it stands with the result and the choices. */
function StateLine(props: StateLineProps) {
  // The first case that applies is the only one shown, so the order is a ranking: what rules out a
  // comparison comes before what is amiss with the result.
  const { hasReport, locked, stale, isOther, hasQuantity, isTooFew, result, chosen } = props;
  if (locked)
    return (
      <MutedText>
        Locked — showing the preserved result. Unlock to change the choices or recalculate.
      </MutedText>
    );
  if (!hasQuantity)
    return (
      <MutedText>
        No node appears in two networks yet: the networks compared must each have the quantity, under the same
        id.
      </MutedText>
    );
  if (isTooFew)
    return (
      <MutedText>
        Tick two or more networks. They must share nothing - no links between them - so each one’s result is
        independent of the others.
      </MutedText>
    );
  // Comes before the check for other choices, since a recalculation uses the present choices and
  // so settles both.
  if (stale) return <WarningText>A network has changed since this comparison: Recalculate it.</WarningText>;
  if (isOther)
    return (
      <WarningText>
        The results below are for {result}, not the choices above: Recalculate to compare {chosen}.
      </WarningText>
    );
  // A result that is current and matches the choices needs no line.
  return hasReport ? null : <MutedText>Calculate to see in which network it is larger.</MutedText>;
}
