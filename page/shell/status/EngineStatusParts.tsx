/*
 * Two items of the status bar that tell about the engine, each asking `getEngineVersion` for
 * itself and keeping the answer in its own state. The resources are asked for at mount and then
 * every three seconds, while the build is asked for only when no calculation is in progress. The
 * memory figures are turned into a short text and a longer tip by a plain function.
 */
import { useEffect, useState } from 'react';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { dateTimeText } from '../../../common/text/dateTexts';
import { getEngineVersion, runtimeLabel } from '../../engine/routes/engineVersion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { useModelStore } from '../../model/store/modelStore';

const ASK_EVERY_MS = 3000;
const MIB = 2 ** 20;

/** The engine's threads and memory. */
export function EngineResourcesStatus() {
  const [version, setVersion] = useState<EngineVersionInfo | null>(null);
  useEffect(() => {
    // Cleared on unmount, so that an answer still under way is dropped when it arrives.
    let shown = true;
    const ask = () => getEngineVersion().then((answer) => shown && setVersion(answer));
    ask();
    const timer = setInterval(ask, ASK_EVERY_MS);
    return () => {
      shown = false;
      clearInterval(timer);
    };
  }, []);
  const { threads, processors } = version ?? {};
  const memory = memoryOf(version);
  return (
    <>
      {threads && (
        <AppTooltip
          content={`${counted(threads, 'calculation thread')} in use of ${processors ?? '?'} available (logical CPUs)`}
          relationship="description"
        >
          <span>
            threads {threads}
            {processors && ` / ${processors}`}
          </span>
        </AppTooltip>
      )}
      {memory && (
        <AppTooltip content={memory.tip} relationship="description">
          <span>{memory.text}</span>
        </AppTooltip>
      )}
    </>
  );
}

/**
 * A field that is missing or no number gives undefined, which the texts can leave out, instead of
 * NaN. 536,870,912 bytes give 512.
 */
const megabytes = (bytes: unknown) => (typeof bytes === 'number' ? Math.round(bytes / MIB) : undefined);

/** The engine's memory, or that of the page while the engine does not tell. */
function memoryOf(version: EngineVersionInfo | null) {
  const used = megabytes(version?.memoryUsed);
  if (used === undefined) {
    // `performance.memory` is not a standard property and some browsers lack it, hence the
    // hand-written type and the null below, which hides the item.
    const heap = megabytes((performance as { memory?: { usedJSHeapSize?: number } }).memory?.usedJSHeapSize);
    if (heap === undefined) return null;
    return {
      text: `mem ${heap} MB`,
      tip: "The page's own memory in use; that of the engine is unavailable.",
    };
  }
  // `version` cannot be null here: `used` would then be undefined and the function would have
  // returned above.
  const [max, live, committed, other] = (
    ['memoryMax', 'memoryLive', 'memoryCommitted', 'memoryNonHeap'] as const
  ).map((key) => megabytes(version![key]));
  // With 300 MB committed and 80 MB outside the heap the tip ends in "+ 80 MB non-heap ≈ 380 MB
  // process". If either is unknown, the sentence just closes.
  const whole =
    committed !== undefined && other !== undefined
      ? ` + ${other} MB non-heap ≈ ${committed + other} MB process (RSS-like).`
      : '.';
  // Parts without a figure become false and are filtered out before joining.
  const parts = [
    'Engine heap in use / max.',
    live !== undefined &&
      `${live} MB live after the last collection (a rising figure across identical runs is a genuine leak).`,
    committed !== undefined && `${committed} MB reserved from the OS${whole}`,
  ];
  return {
    text: `mem ${used}${max === undefined ? '' : ` / ${max}`} MB`,
    tip: parts.filter(Boolean).join(' '),
  };
}

/** The build of the engine that answers, asked again after each calculation: another may have taken its place. */
export function EngineVersionStatus() {
  // Undefined means that no answer has come yet and draws nothing; null is an answer without a
  // version and draws "legacy".
  const [version, setVersion] = useState<EngineVersionInfo | null>();
  const isProgressing = useModelStore((state) => state.calcProgress !== null);
  useEffect(() => {
    // The last known build stays on show during a calculation. Its start also runs the cleanup,
    // which drops an answer still under way.
    if (isProgressing) return;
    let shown = true;
    getEngineVersion().then((answer) => shown && setVersion(answer));
    return () => {
      shown = false;
    };
  }, [isProgressing]);
  if (version === undefined) return null;
  if (!version)
    return (
      <AppTooltip
        content="The engine did not report a version — an older engine build, or not connected."
        relationship="description"
      >
        <span style={{ color: 'var(--colorNeutralForegroundDisabled)' }}>engine: legacy</span>
      </AppTooltip>
    );
  const { coreBuild, serverBuild, java, threads, processors } = version;
  const lines = [
    `Core build: ${coreBuild ?? '?'}`,
    `Server build: ${serverBuild ?? '?'}`,
    `${runtimeLabel(java)}: ${java ?? '?'} · ${threads ?? processors ?? '?'} threads`,
  ];
  // The build is shown as a date where `dateTimeText` can make one of it, and otherwise as it was
  // reported.
  return (
    <AppTooltip content={<MultilineText text={lines.join('\n')} />} relationship="description">
      <span>engine{coreBuild && ` · core ${dateTimeText(coreBuild) || coreBuild}`}</span>
    </AppTooltip>
  );
}
