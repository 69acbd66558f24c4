import { Button, MenuItem } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { recomputeStaleAnalyses, staleAnalyses } from './recomputeBatch';

/** Computes all analyses anew that are out of date. Shown only while there are some and none is being computed. */
export function RecomputeStaleButton() {
  const model = useModelStore((state) => state.model);
  const busy = useModelStore(({ recompute }) => !!recompute);
  const count = staleAnalyses(model).length;
  if (busy || !count) return null;
  return (
    <AppTooltip
      content="Recompute every analysis whose data changed (locked baselines are left untouched)."
      relationship="description"
    >
      <Button size="small" appearance="primary" onClick={() => recomputeStaleAnalyses()}>
        Recompute stale ({count})
      </Button>
    </AppTooltip>
  );
}

/** The same for some analyses, in a menu. */
export function RecomputeTheseItem({ ids }: { ids: readonly string[] }) {
  const model = useModelStore((state) => state.model);
  const busy = useModelStore(({ recompute }) => !!recompute);
  const count = staleAnalyses(model).filter(({ id }) => ids.includes(id)).length;
  return (
    <MenuItem disabled={busy || !count} onClick={() => recomputeStaleAnalyses(ids)}>
      Recompute those that need it ({count})
    </MenuItem>
  );
}
