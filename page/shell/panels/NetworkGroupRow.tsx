/*
 * Renders the tree row of one network group, with its name, badges, member count and actions. Two
 * states are kept apart: whether the row is expanded in the tree belongs to the parent and arrives
 * as props, while whether the group is collapsed on the canvas is stored in the model. Clicking
 * the row shows the group, and double-clicking turns the canvas state. Buttons inside the row have
 * to keep their clicks from reaching it.
 */
import { mergeClasses } from '@fluentui/react-components';
import { ArrowMaximizeRegular, ArrowMinimizeRegular } from '@fluentui/react-icons';
import type { MouseEvent } from 'react';
import type { Network, NetworkGroup } from '../../../common/document/documentTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { networkGroupColor } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { showGroup } from '../../model/views/goToNetworks';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import {
  CalcFailedBadge,
  DataDot,
  dataBadgeText,
  NeedsRecalcDot,
  ProblemCountBadge,
} from '../../widgets/pickers/NetworkBadges';
import { useModelLocked } from '../../widgets/useModelLocked';
import { MoreButton, onRowKeys, TreeChevron } from './NetworkTreeRows';
import { groupMarks, type NetworkMarks } from './networksTreeData';
import { useTreeStyles } from './useTreeStyles';

interface NetworkGroupRowProps {
  group: NetworkGroup;
  /** Its place among the groups. */
  index: number;
  /** Those of its members that the tree lists. */
  networks: Network[];
  marks: ReadonlyMap<string, NetworkMarks>;
  /**
   * Expansion in the tree, which is independent of the group's `collapsed` on the canvas.
   */
  isOpen: boolean;
  setOpen(isOpen: boolean): void;
  /**
   * While true, an edit field replaces the name; closing the field calls `onRenamed`, by which the
   * parent ends the renaming.
   */
  isRenamed: boolean;
  onRenamed(): void;
  openMenu(event: MouseEvent<HTMLElement>): void;
}

export function NetworkGroupRow(props: NetworkGroupRowProps) {
  const { group, index, isOpen, setOpen, isRenamed, onRenamed, openMenu } = props;
  // The count shown is of all `members`, whereas the badges cover only the listed `networks`: with
  // 2 of 5 members listed, the row says 5 and its badges sum up those 2.
  const { id, label, members, collapsed } = group;
  const styles = useTreeStyles();
  const ink = useInk();
  // The row's tint appends `14` to this color as a hex alpha, 20 of 255 or about 8%, which works
  // only for a color in #rrggbb form.
  const color = ink(networkGroupColor(group, index));
  // Outside build mode the row has no context menu and neither of the two buttons at its end.
  const builds = useModelStore((state) => state.usageMode === 'build');
  // While this is true, both the double click and the canvas button leave the group's state alone.
  const calculating = useModelLocked();
  const { setGroupCollapsed, renameGroup } = useModelStore.getState();
  const turn = () => setGroupCollapsed(id, !collapsed);
  return (
    <div
      role="treeitem"
      tabIndex={0}
      aria-label={`${label}, ${members.length}`}
      aria-level={1}
      aria-selected={false}
      aria-expanded={isOpen}
      className={styles.row}
      style={collapsed ? { background: `${color}14` } : undefined}
      onClick={() => showGroup(group)}
      onDoubleClick={() => !calculating && turn()}
      onContextMenu={builds ? openMenu : undefined}
      onKeyDown={onRowKeys({
        // Repeats the click for keyboard users, as does the space bar, whose key value is a single
        // space.
        Enter: () => showGroup(group),
        ' ': () => showGroup(group),
        // The arrows set a state rather than flip it, so ArrowRight on an expanded row leaves it
        // expanded.
        ArrowRight: () => setOpen(true),
        ArrowLeft: () => setOpen(false),
      })}
    >
      <TreeChevron isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />
      <ColorSwatch color={networkGroupColor(group, index)} size={10} />
      {isRenamed ? (
        <InlineNameField
          name={label}
          ariaLabel="Group name"
          appearance="underline"
          onCommit={(name) => renameGroup(id, name)}
          onClose={onRenamed}
        />
      ) : (
        <TruncationTooltip content={label}>
          <span className={styles.name}>{label}</span>
        </TruncationTooltip>
      )}
      <GroupBadges {...props} /> <span className={styles.count}>{members.length}</span>
      {builds && (
        <>
          <IconButton
            tabIndex={-1}
            icon={collapsed ? <ArrowMaximizeRegular /> : <ArrowMinimizeRegular />}
            tip={collapsed ? 'Expand on canvas' : 'Collapse on canvas'}
            disabled={calculating}
            className={mergeClasses(styles.button, styles.more)}
            style={collapsed && !calculating ? { color } : undefined}
            onClick={(event: MouseEvent) => {
              // Otherwise the click would also show the group. The double click is stopped for a
              // similar reason: two quick clicks turn the group twice, and a double click reaching
              // the row would turn it a third time.
              event.stopPropagation();
              turn();
            }}
            onDoubleClick={(event: MouseEvent) => event.stopPropagation()}
          />
          <MoreButton name={`${label} group actions`} onClick={openMenu} />
        </>
      )}
    </div>
  );
}

/**
 * Subscribes to the active case and the calculation errors here, so that a change in them renders
 * the badges again and not the whole row.
 */
function GroupBadges({ networks, marks }: NetworkGroupRowProps) {
  const activeCase = useModelStore((state) => state.activeCaseId);
  const reasons = useModelStore((state) => state.caseCalcErrors);
  // Sums up the marks of the listed networks. A badge is left out when its count is zero, so a
  // group with nothing to report shows none.
  const { dataCount, networksWithData, problems, failedCases, needingCalc } = groupMarks(networks, marks);
  return (
    <>
      {dataCount > 0 && <DataDot label={dataBadgeText(dataCount, activeCase, networksWithData)} />}
      {problems.errors + problems.warnings > 0 && <ProblemCountBadge {...problems} />}
      {failedCases.length > 0 && <CalcFailedBadge caseIds={failedCases} reasons={reasons} />}
      {needingCalc.length > 0 && <NeedsRecalcDot networks={needingCalc} />}
    </>
  );
}
