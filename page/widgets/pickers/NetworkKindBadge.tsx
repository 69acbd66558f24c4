/*
 * Marks a network of a special kind with an icon and, on request, a short label. The badge gets
 * only an id: it finds the network in the store, has it classified by `networkKindOf` and picks
 * the icon from two tables. A network that isn't found, or whose kind has no icon, draws nothing.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  ArrowRepeatAllRegular,
  ArrowTrendingLinesRegular,
  BrainCircuitRegular,
  BranchForkRegular,
  DataHistogramRegular,
  DataLineRegular,
  DataScatterRegular,
  type FluentIcon,
} from '@fluentui/react-icons';
import { memo } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { type NetworkKindMark, networkKindOf } from '../../model/document/networkKind';
import { useModelStore } from '../../model/store/modelStore';

/**
 * A kind that is missing here gets no badge at all, not even its label.
 */
const KIND_ICONS: Partial<Record<NetworkKindMark['kind'], FluentIcon>> = {
  dynamic: ArrowRepeatAllRegular,
  timeSeries: DataLineRegular,
  decision: BranchForkRegular,
  causal: ArrowTrendingLinesRegular,
  learning: BrainCircuitRegular,
};
const LEARNING_ICONS: Record<string, FluentIcon> = {
  distributionFit: DataHistogramRegular,
  glm: DataScatterRegular,
  multiResponse: DataScatterRegular,
};

const useStyles = makeStyles({
  badge: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '4px',
    flexShrink: 0,
    color: 'var(--colorBrandForeground1)',
    '& svg': { flexShrink: 0 },
  },
  // Where there is no room the label is cut; the tip says it whole.
  labelled: { flexShrink: 1, minWidth: 0 },
  label: {
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    fontSize: '11px',
    whiteSpace: 'nowrap',
    color: 'var(--colorNeutralForeground3)',
  },
});

/** The picture of a kind; none for an ordinary network. */
function networkKindIcon({ kind, learningType }: Pick<NetworkKindMark, 'kind' | 'learningType'>, size = 14) {
  // The finer table is asked first, and for learning networks alone: "glm" gives the scatter
  // picture, while a learning type that isn't listed falls back to the one for "learning".
  const Icon = (kind === 'learning' && LEARNING_ICONS[learningType ?? '']) || KIND_ICONS[kind];
  return Icon ? <Icon fontSize={size} aria-hidden /> : null;
}

interface NetworkKindBadgeProps {
  networkId: string;
  showLabel?: boolean;
  size?: number;
}

export const NetworkKindBadge = memo(function NetworkKindBadge({
  networkId,
  showLabel = false,
  size = 14,
}: NetworkKindBadgeProps) {
  const styles = useStyles();
  // As text, so that only another mark draws the badge again.
  const text = useModelStore(({ model }) => {
    const network = networkById(model, networkId);
    // Equal texts count as unchanged, where two objects of the same content would not. The empty
    // text stands for a network that isn't there.
    return network ? JSON.stringify(networkKindOf(model, network)) : '';
  });
  // Must stay below the hooks, which React needs in the same order at every render.
  if (!text) return null;
  const mark: NetworkKindMark = JSON.parse(text);
  const icon = networkKindIcon(mark, size);
  if (!icon) return null;
  return (
    <AppTooltip content={mark.title}>
      <span role="img" className={mergeClasses(styles.badge, showLabel && styles.labelled)}>
        {icon}
        {showLabel && <span className={styles.label}>{mark.label}</span>}
      </span>
    </AppTooltip>
  );
});
