/*
 * Small marks that stand beside networks: a dot for data, a count of problems, a sign for a failed
 * calculation and a dot for missing results. Each wraps its sign in a delayed tooltip and gives it
 * a label for screen readers. What they show comes from their props, except for the recalculation
 * tooltip, which looks up the log of changes in the model store by network id.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ErrorCircleRegular, WarningRegular } from '@fluentui/react-icons';
import { entryOf } from '../../../common/document/entryOf';
import { counted } from '../../../common/text/countTexts';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../charts/useInk';

const useStyles = makeStyles({
  dot: { display: 'inline-block', flexShrink: 0, width: '7px', height: '7px', borderRadius: '50%' },
  stale: { background: 'var(--colorStatusDangerForeground1)' },
  count: { display: 'inline-flex', alignItems: 'center', gap: '2px', flexShrink: 0, fontWeight: 700 },
  error: { color: 'var(--colorStatusDangerForeground1)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  title: { fontWeight: 600 },
  item: { marginTop: '4px' },
  id: { fontFamily: 'var(--fontFamilyMonospace)', color: 'var(--colorNeutralForeground3)' },
  list: { margin: 0, paddingLeft: '16px', color: 'var(--colorNeutralForeground2)' },
});

/** Marks a network that holds data. */
export function DataDot({ label }: { label: string }) {
  const styles = useStyles();
  const ink = useInk();
  return (
    <DelayedTooltip content={label}>
      <span
        role="img"
        aria-label={label}
        className={styles.dot}
        style={{ background: ink(paletteColor(0)) }}
      />
    </DelayedTooltip>
  );
}

/** "3 nodes with data across 2 networks in Case 1"; `networks` is for the dot of a group. */
export function dataBadgeText(count: number, caseId?: string | null, networks = 1): string {
  // One network leaves this part empty, and an absent, null or empty case id drops the ending: a
  // count of 3 alone gives "3 nodes with data".
  const across = networks > 1 ? ` across ${networks} networks` : '';
  return `${counted(count, 'node')} with data${across}${caseId ? ` in ${caseId}` : ''}`;
}

interface ProblemCountBadgeProps {
  errors: number;
  warnings: number;
  /**
   * Shown in the tooltip one below the other, after the summary and an empty line.
   */
  messages: string[];
}

/**
 * Zero counts still draw a warning sign with a 0, so a caller that wants no badge then must leave
 * it out.
 */
export function ProblemCountBadge({ errors, warnings, messages }: ProblemCountBadgeProps) {
  const styles = useStyles();
  const count = errors + warnings;
  // With 2 errors and 3 warnings the badge shows 5 and the summary ends in "(2 blocking)". A
  // single error is enough for the error icon and colour; without one the bracket is left out.
  const summary = `${counted(count, 'problem')}${errors ? ` (${errors} blocking)` : ''}`;
  const Icon = errors ? ErrorCircleRegular : WarningRegular;
  return (
    <DelayedTooltip content={<MultilineText text={[summary, '', ...messages].join('\n')} />}>
      <span
        role="img"
        aria-label={summary}
        className={mergeClasses(styles.count, errors ? styles.error : styles.warning)}
      >
        <Icon fontSize={14} />
        {count}
      </span>
    </DelayedTooltip>
  );
}

interface CalcFailedBadgeProps {
  /**
   * Decides which cases the tooltip lists and in what order. A case without an entry in `reasons`
   * is still listed, with an empty text.
   */
  caseIds: readonly string[];
  /** Case id → why its calculation failed. */
  reasons: Record<string, string>;
}

export function CalcFailedBadge({ caseIds, reasons }: CalcFailedBadgeProps) {
  const styles = useStyles();
  const details = (
    <>
      <div className={styles.title}>Calculation failed — {counted(caseIds.length, 'case')}</div>
      {caseIds.map((id) => (
        <div key={id} className={styles.item}>
          case {id}
          <div>
            <MultilineText text={reasons[id] ?? ''} />
          </div>
        </div>
      ))}
    </>
  );
  return (
    <DelayedTooltip content={details}>
      <span role="img" aria-label="Calculation failed" className={mergeClasses(styles.count, styles.error)}>
        <ErrorCircleRegular fontSize={14} />
      </span>
    </DelayedTooltip>
  );
}

/**
 * The id finds the network's changes in the log; it is shown only where it differs from the name.
 */
interface NamedNetwork {
  id: string;
  name: string;
}

/** Marks networks without results, and tells what changed in them. */
export function NeedsRecalcDot({ networks }: { networks: readonly NamedNetwork[] }) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={<RecalcReasons networks={networks} />}>
      <span role="img" aria-label="Needs recalculation" className={mergeClasses(styles.dot, styles.stale)} />
    </DelayedTooltip>
  );
}

/**
 * Of 11 networks the first 8 are listed, followed by "+3 more…".
 */
const MOST_NETWORKS = 8;
/**
 * Taken from the end of a network's log and turned round: of 7 entries, the 7th comes first and
 * the 3rd last.
 */
const MOST_CHANGES = 5;

/**
 * The subscription to the log sits here and not in the dot, so a new entry draws only this content
 * again. A network without entries gets a general sentence in place of the list.
 */
function RecalcReasons({ networks }: { networks: readonly NamedNetwork[] }) {
  const styles = useStyles();
  const modLog = useModelStore((state) => state.modLog);
  // Zero or less for up to eight networks, and then the closing line is left out.
  const more = networks.length - MOST_NETWORKS;
  return (
    <>
      <div className={styles.title}>
        Needs recalculation{networks.length > 1 && ` — ${networks.length} networks`}
      </div>
      {networks.slice(0, MOST_NETWORKS).map(({ id, name }) => (
        <div key={id} className={styles.item}>
          {name} {id !== name && <span className={styles.id}>{id}</span>}
          {entryOf(modLog, id)?.length ? (
            <ul className={styles.list}>
              {modLog[id]
                .slice(-MOST_CHANGES)
                .reverse()
                .map(({ text }, i) => (
                  <li key={i}>{text}</li>
                ))}
            </ul>
          ) : (
            <div>Model changed — awaiting calculation.</div>
          )}
        </div>
      ))}
      {more > 0 && <div className={styles.item}>+{more} more…</div>}
    </>
  );
}
