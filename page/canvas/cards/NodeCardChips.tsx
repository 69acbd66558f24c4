/*
 * Draws the small labels that sit beside a node card's title, plus two exported chips for an
 * intervention and for a group. NodeChips takes the card's canvas data and decides which labels
 * appear; most are then drawn by Chip, which pairs a shared base style with a tone and a delayed
 * tip. The role and elicitation badges can be clicked as well: they reach into the model store at
 * the moment of the click to move the user to a linked node or to the elicitation view.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { GroupRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import type { NodeType } from '../../../common/document/documentTypes';
import {
  ELICITATION_STATUS_LABELS,
  type ElicitationStatus,
} from '../../elicitation/record/elicitationStatus';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { nodeTypeInfo } from '../../model/document/nodeTypes';
import type { CountRouting } from '../../model/networks/countRouting';
import { useModelStore } from '../../model/store/modelStore';
import { crossLinksOfNode } from '../../rules/links/linkWords';
import type { CanvasNodeData } from '../network/canvasProjection';

const useStyles = makeStyles({
  chip: {
    display: 'inline-block',
    flexShrink: 0,
    padding: '0 4px',
    borderRadius: '3px',
    fontSize: '9.5px',
    lineHeight: '14px',
    fontWeight: 700,
    letterSpacing: '0.02em',
    whiteSpace: 'nowrap',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
  },
  outlined: { boxShadow: 'inset 0 0 0 1px currentColor' },
  help: { cursor: 'help' },
  brand: { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  purple: {
    background: 'var(--colorPalettePurpleBackground2)',
    color: 'var(--colorPalettePurpleForeground2)',
  },
  teal: { background: 'var(--colorPaletteTealBackground2)', color: 'var(--colorPaletteTealForeground2)' },
  marigold: {
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
  },
  green: { background: 'var(--colorPaletteGreenBackground1)', color: 'var(--colorPaletteGreenForeground1)' },
  blue: { background: 'var(--colorPaletteBlueBackground2)', color: 'var(--colorPaletteBlueForeground2)' },
  berry: { color: 'var(--colorPaletteBerryForeground1)', background: 'none' },
  plain: { background: 'none' },
  neutral: {},
  warning: {
    background: 'var(--colorStatusWarningBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  button: {
    border: 'none',
    fontFamily: 'inherit',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  intervention: { display: 'flex', margin: '0 0 6px', maxWidth: '100%', whiteSpace: 'pre' },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis' },
  group: { display: 'inline-flex', flexShrink: 0, fontSize: '14px' },
});

/**
 * Each tone is used as a key into useStyles, so a new tone needs a style of the same name there,
 * even an empty one like neutral.
 */
type Tone =
  'brand' | 'purple' | 'teal' | 'marigold' | 'green' | 'blue' | 'berry' | 'plain' | 'neutral' | 'warning';

interface ChipProps {
  tone: Tone;
  tip?: string;
  outlined?: boolean;
  help?: boolean;
  children: ReactNode;
}

function Chip({ tone, tip, outlined, help, children }: ChipProps) {
  const styles = useStyles();
  // With mergeClasses the later class wins for the same property, so the tone must come after the
  // base chip to replace its grey background and text. The neutral tone is empty and therefore
  // leaves the base colours. The outline is drawn in currentColor, so it follows whatever text
  // colour the tone sets.
  const className = mergeClasses(styles.chip, styles[tone], outlined && styles.outlined, help && styles.help);
  return (
    <DelayedTooltip content={tip}>
      <span className={className}>{children}</span>
    </DelayedTooltip>
  );
}

/** By the code that the chip shows. */
const TYPE_TONES: Record<string, Tone> = {
  Bool: 'purple',
  Rank: 'teal',
  Real: 'marigold',
  Cont: 'green',
  Int: 'blue',
};

interface NodeTypeChipProps {
  nodeType: NodeType;
  simulated?: boolean;
}

/**
 * Being simulated takes precedence over the type code. Only IntegerInterval then reads as integer;
 * every other type of a simulated node is shown as continuous, with Sim·C.
 */
function NodeTypeChip({ nodeType, simulated }: NodeTypeChipProps) {
  if (simulated) {
    const integer = nodeType === 'IntegerInterval';
    return (
      <Chip tone="brand" tip={`Simulation node (${integer ? 'integer' : 'continuous'})`}>
        {integer ? 'Sim·I' : 'Sim·C'}
      </Chip>
    );
  }
  const { code, label } = nodeTypeInfo(nodeType);
  // A code without an entry in TYPE_TONES falls back to the neutral tone, so a new node type still
  // gets a readable chip. Rank, for example, comes out teal.
  return (
    <Chip tone={TYPE_TONES[code] ?? 'neutral'} tip={`${label} node`}>
      {code}
    </Chip>
  );
}

function ExactMarker() {
  return (
    <Chip
      outlined
      tone="green"
      tip="Exact marginal — the particle engine computed it in closed form (no sampling error)"
    >
      exact
    </Chip>
  );
}

/** What the badge says, by status. */
const ELICITATION_BADGES: Partial<Record<ElicitationStatus['status'], [text: string, tone: Tone]>> = {
  signedOff: ['accepted', 'green'],
  needsReview: ['review', 'warning'],
  coherent: ['elicited', 'brand'],
  written: ['elicited', 'neutral'],
  inProgress: ['eliciting', 'neutral'],
};

interface NodePlace {
  nodeId: string;
  networkId: string;
}

/** How far the expert's answers have come; leads to them. */
function ElicitationBadge({ nodeId, networkId, status, reasons }: ElicitationStatus & NodePlace) {
  const styles = useStyles();
  const isUsed = useModelStore((state) => state.usageMode === 'use');
  // The badge table is partial. A status without an entry yields an empty array here, which leaves
  // both text and tone undefined, and the next line then draws nothing. The badge is also hidden
  // while the model is in use mode, whatever the status. Both hooks run before that early return,
  // as React requires the same hook order on each render.
  const [text, tone] = ELICITATION_BADGES[status] ?? [];
  if (!text || !tone || isUsed) return null;
  // Only the first reason joins the label, to keep the tip short. With a reason "Two answers
  // missing." the label ends in a full stop, which is stripped below because the tip adds its own
  // before "Open it".
  const label = [ELICITATION_STATUS_LABELS[status], ...reasons.slice(0, 1)].join(' — ');
  return (
    <DelayedTooltip content={`Elicitation: ${label.replace(/\.$/, '')}. Open it in the Elicitation view.`}>
      <button
        type="button"
        className={mergeClasses('nodrag nokey', styles.chip, styles[tone], styles.outlined, styles.button)}
        onClick={(event) => {
          // Keeps the click from bubbling up to handlers on the surrounding card, so that opening
          // the elicitation is all it does. The nodrag and nokey classes do the same for React
          // Flow's dragging and keyboard handling.
          event.stopPropagation();
          useModelStore.getState().focusElicitation(networkId, nodeId);
        }}
      >
        {text}
      </button>
    </DelayedTooltip>
  );
}

/** How the node takes part in counting units of others. */
function CountMarks({ marks, count }: CountRouting) {
  // A private mark shows a berry P and any other kind a teal S, each with its words as the tip.
  // The counter serves as the key, so a node may carry at most one mark per counter. The Σ chip
  // follows only when there is a count text, which becomes its tip.
  return (
    <>
      {marks.map(({ kind, words, count: counter }) => (
        <Chip key={counter} outlined help tone={kind === 'private' ? 'berry' : 'teal'} tip={words}>
          {kind === 'private' ? 'P' : 'S'}
        </Chip>
      ))}
      {count && (
        <Chip outlined help tone="plain" tip={count}>
          Σ
        </Chip>
      )}
    </>
  );
}

export function InterventionChip({ name, value }: { name: string; value: string | number }) {
  const styles = useStyles();
  const tip = `do( ${name} = ${value} ): this node is intervened — clamped and its incoming links cut (Pearl's do-operator), for this case. Different from observing it, which would instead condition on its parents.`;
  // The chip is a flex row in which only the name may shrink: its hidden overflow lets it end in
  // an ellipsis, while "do(" and the value stay whole. The no-break spaces and the pre white space
  // keep the gaps at the edges of the flex items, where ordinary spaces would collapse.
  return (
    <DelayedTooltip content={tip}>
      <span className={mergeClasses(styles.chip, styles.marigold, styles.outlined, styles.intervention)}>
        {'do(\u00a0'}
        <span className={styles.cut}>{name}</span>
        {`\u00a0= ${value} )`}
      </span>
    </DelayedTooltip>
  );
}

interface RoleBadgeProps extends NodePlace {
  isInput: boolean;
  linked: boolean;
}

/** "in" or "out"; a linked one leads to the other end. */
function RoleBadge({ nodeId, networkId, isInput, linked }: RoleBadgeProps) {
  // Without a link there is nowhere to go, so the tag gets neither a title nor a click handler.
  if (!linked) return <RoleTag role={isInput ? 'in' : 'out'} />;
  const goToOtherEnd = () => {
    // Reads the model when clicked rather than subscribing to it, so the badge needn't render
    // again for each model change. Only the first end in the list is followed: if an output has
    // three, the click goes to the first. An empty list makes the click do nothing.
    const { model, goToNode } = useModelStore.getState();
    const [end] = crossLinksOfNode(model, networkId, nodeId);
    if (end) goToNode(end.networkId, end.nodeId);
  };
  return (
    <RoleTag
      role={isInput ? 'in' : 'out'}
      title={isInput ? 'Go to the source output feeding this node' : 'Go to the input(s) this node feeds'}
      onClick={goToOtherEnd}
    />
  );
}

export function GroupChip({ label, color }: { label?: string; color: string }) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={`Group: ${label}`}>
      <span className={mergeClasses(styles.group, 'nodrag')} style={{ color }}>
        <GroupRegular />
      </span>
    </DelayedTooltip>
  );
}

interface NodeChipsProps {
  nodeId: string;
  data: CanvasNodeData;
  showTypes: boolean;
  showExact: boolean;
}

/**
 * Either sign is enough: the exact flag on the statistics, or an exactness state of unverified. A
 * node that has neither, such as one without results, gives false.
 */
export function isExactResult({ summaryStatistics, exactness }: CanvasNodeData): boolean {
  return !!summaryStatistics?.exact || exactness?.state === 'unverified';
}

/** The chips after a card's title. */
export function NodeChips({ nodeId, data, showTypes, showExact }: NodeChipsProps) {
  // The role badge and the elicitation badge both need to know where the node lives, so the pair
  // is built once and spread into each. A node that is both input and output gets a single badge,
  // and it reads "in", because RoleBadge looks at isInput alone.
  const place = { nodeId, networkId: data.networkId };
  return (
    <>
      {(data.isInput || data.isOutput) && (
        <RoleBadge {...place} isInput={data.isInput} linked={data.ioLinked} />
      )}
      {showTypes && <NodeTypeChip nodeType={data.nodeType} simulated={data.simulated} />}
      {showExact && isExactResult(data) && <ExactMarker />}
      <CountMarks {...data.countTrue} />
      {data.elicitation && <ElicitationBadge {...place} {...data.elicitation} />}
    </>
  );
}
