/*
 * Edits how many threads and how much memory the engine gets, along with its extra options, and
 * restarts it on request. Each field keeps its text in local state while the user types; on blur
 * or Enter the text is normalised, a changed value is stored through change, and the desktop
 * bridge is told if there is one. A thread count also goes straight to the running engine, while
 * memory and options wait for its next start. After a restart attempt the version is read again,
 * which refreshes the running heap shown beside the button.
 */
import { Button, Field, Input, makeStyles } from '@fluentui/react-components';
import { useCallback, useEffect, useState } from 'react';
import type { EngineMemoryInfo } from '../../../common/bridge/bridgeTypes';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { canRestartEngine, requestEngineRestart } from '../../engine/client/engineRestart';
import { getEngineVersion, setEngineCalcThreads } from '../../engine/routes/engineVersion';
import { useModelStore } from '../../model/store/modelStore';
import type { SettingsEditorProps } from './ApplicationSettingsPanel';
import { SettingsSection } from './SettingsParts';

const useStyles = makeStyles({
  memory: { display: 'flex', alignItems: 'flex-end', gap: '12px' },
  running: { paddingBottom: '4px', color: 'var(--colorNeutralForeground3)' },
  pending: { color: 'var(--colorStatusWarningForeground1)' },
});

const GIB = 2 ** 30;
/** Left free for the system and the page. */
const SPARE_THREADS = 2;

/** How the engine runs on this machine. */
export function EngineSettingsSection(editor: SettingsEditorProps) {
  // Null until the engine answers; meanwhile the processor count comes from the browser and no
  // running heap is shown.
  const [version, setVersion] = useState<EngineVersionInfo | null>(null);
  const readVersion = useCallback(() => getEngineVersion().then(setVersion), []);
  useEffect(() => void readVersion(), [readVersion]);
  // Bytes to whole GiB, rounded to the nearest: a heap of 7.5 GiB counts as 8. It stays undefined
  // while the figure is unknown.
  const heap = version?.memoryMax && Math.round(version.memoryMax / GIB);
  return (
    <SettingsSection title="The engine on this machine">
      <ThreadsField {...editor} processors={version?.processors ?? navigator.hardwareConcurrency} />
      {canRestartEngine() && <StartFields {...editor} runningGiB={heap} onRestarted={readVersion} />}
    </SettingsSection>
  );
}

/** Whole and not negative; an empty field stands for automatic. */
function wholeNumber(text: string): number {
  // Number('') is 0, so an emptied field needs no case of its own. "3.7" gives 3, "-2" gives 0,
  // and text such as "abc" gives NaN, which also ends as 0.
  const number = Math.floor(Number(text));
  return Number.isFinite(number) ? Math.max(0, number) : 0;
}

interface CommitInputProps {
  /**
   * With 'number' the input also gets a lower bound of 0; left out, it is a plain text field
   * without one.
   */
  type?: 'number';
  max?: number;
  width: number;
  placeholder?: string;
  value: string;
  onChange(text: string): void;
  /** When the user leaves the field or presses Enter. */
  onCommit(): void;
}

/**
 * Enter commits while the focus stays in the field, so leaving it afterwards calls onCommit a
 * second time. Handlers passed in must therefore bear being run again on text they have already
 * committed.
 */
function CommitInput({ type, max, width, placeholder, value, onChange, onCommit }: CommitInputProps) {
  return (
    <Input
      size="small"
      type={type}
      min={type && 0}
      max={max}
      placeholder={placeholder}
      style={{ width, minWidth: 0 }}
      value={value}
      onChange={(_, data) => onChange(data.value)}
      onBlur={onCommit}
      onKeyDown={(event) => event.key === 'Enter' && onCommit()}
    />
  );
}

function ThreadsField({ settings, change, processors }: SettingsEditorProps & { processors?: number }) {
  const [text, setText] = useState(String(settings.engineThreads));
  // 16 processors give 14, and 2 give 1 because the result never drops below one. With no
  // processor count this is undefined as well, and both the advice and the warning disappear.
  const recommended = processors && Math.max(1, processors - SPARE_THREADS);
  const commit = () => {
    const engineThreads = wholeNumber(text);
    // Shows the number actually used, so "3.7" turns into "3" and an emptied field into "0".
    setText(String(engineThreads));
    // Passing through the field without changing it ends here, with nothing stored or sent.
    if (engineThreads === settings.engineThreads) return;
    change({ engineThreads });
    // The optional calls skip this step where the page has no desktop bridge; the request to the
    // engine on the next line goes out either way.
    void window.desktop?.setEngineThreads?.(engineThreads);
    void setEngineCalcThreads(engineThreads);
  };
  const machine = processors
    ? ` This machine reports ${processors} logical processors, so ${recommended} is recommended.`
    : '';
  return (
    <Field
      label="Calculation threads"
      hint={`0 = automatic (cores − 2).${machine} Applies to the running engine immediately.`}
      {...(recommended &&
        Number(text) > recommended && {
          validationState: 'warning',
          validationMessage: `Above the recommended ${recommended} for this machine. The engine will use it; expect the OS and the interface to compete for CPU.`,
        })}
    >
      <CommitInput type="number" width={96} value={text} onChange={setText} onCommit={commit} />
    </Field>
  );
}

interface StartFieldsProps extends SettingsEditorProps {
  /** The memory of the engine that runs now. */
  runningGiB?: number;
  /**
   * Runs after each restart attempt, a failed one included.
   */
  onRestarted(): void;
}

/** What holds from the engine's next start on, and the button that starts it anew. */
function StartFields({ settings, change, runningGiB, onRestarted }: StartFieldsProps) {
  const styles = useStyles();
  const [info, setInfo] = useState<EngineMemoryInfo>();
  const [memory, setMemory] = useState(String(settings.engineMemoryGiB));
  const [options, setOptions] = useState(settings.engineArgs);
  const [isRestarting, setRestarting] = useState(false);
  // If the bridge is missing or the call is rejected, info stays undefined: the hint then names no
  // sizes and the memory field has no upper limit.
  useEffect(() => {
    window.desktop?.engineMemoryInfo?.().then(setInfo, () => {});
  }, []);

  const commitMemory = async () => {
    // With a maximum of 24, typing 64 gives 24. Before the machine's figures are known the cap is
    // Infinity, which leaves the typed number as it is.
    const engineMemoryGiB = Math.min(wholeNumber(memory), info?.maxGiB ?? Infinity);
    setMemory(String(engineMemoryGiB));
    if (engineMemoryGiB !== settings.engineMemoryGiB) change({ engineMemoryGiB });
    // Sent even when the stored setting already has this value, unlike the options below, which
    // return early when nothing changed. Awaiting it lets restart wait until the bridge has
    // answered.
    await window.desktop?.setEngineMemory?.(engineMemoryGiB);
  };
  const commitOptions = async () => {
    // Blanks around the text are dropped before the comparison, so adding a trailing space does
    // not count as a change.
    const engineArgs = options.trim();
    setOptions(engineArgs);
    if (engineArgs === settings.engineArgs) return;
    change({ engineArgs });
    await window.desktop?.setEngineArgs?.(engineArgs);
  };
  const restart = async () => {
    setRestarting(true);
    try {
      // Both commits are awaited before the restart is requested, because these values count only
      // from the engine's next start; asking first could bring it up with the previous ones.
      await commitOptions();
      await commitMemory();
      await requestEngineRestart();
    } finally {
      // Standing in finally, these steps also run when a commit or the request fails: the results
      // are forgotten, the version is read again and the button becomes usable.
      useModelStore.getState().forgetResults('Engine restarted');
      onRestarted();
      setRestarting(false);
    }
  };
  const machine = info
    ? ` (${info.autoGiB} GB). This machine has ${info.totalGiB} GB, so the maximum is ${info.maxGiB} GB.`
    : '.';
  return (
    <>
      <Field
        label="Maximum memory (GB)"
        hint={`0 = automatic${machine} The engine's heap is fixed when it starts, so a change takes effect after you restart the engine (below). Raise this if a calculation fails with a junction-tree / out-of-memory error.`}
      >
        <CommitInput
          type="number"
          max={info?.maxGiB}
          width={96}
          value={memory}
          onChange={setMemory}
          onCommit={commitMemory}
        />
      </Field>
      <div className={styles.memory}>
        <Button size="small" disabled={isRestarting} onClick={restart}>
          {isRestarting ? 'Restarting engine…' : 'Restart engine'}
        </Button>
        {runningGiB !== undefined && (
          <RunningMemory runningGiB={runningGiB} targetGiB={settings.engineMemoryGiB || info?.autoGiB} />
        )}
      </div>
      <Field
        label="Extra engine options"
        hint='Options for the engine itself, the ones the command-line engine takes, separated by spaces. "--debug true --logLevel 10" writes the engine&apos;s detailed log to this app&apos;s log. Applies after you restart the engine (above).'
      >
        <CommitInput
          width={320}
          placeholder="--debug true --logLevel 10"
          value={options}
          onChange={setOptions}
          onCommit={commitOptions}
        />
      </Field>
    </>
  );
}

/** The engine rounds its heap: a difference of one is none. */
function RunningMemory({ runningGiB, targetGiB }: { runningGiB: number; targetGiB?: number }) {
  const styles = useStyles();
  // The target is the chosen memory, or the automatic size when the setting is 0. Running with 7
  // against a target of 8 passes as a match, while 6 against 8 asks for a restart. An unknown
  // target is not reported as a difference.
  const differs = targetGiB !== undefined && Math.abs(targetGiB - runningGiB) > 1;
  return (
    <span className={styles.running}>
      Engine is running with {runningGiB} GB.{' '}
      {differs ? (
        <span className={styles.pending}>Restart the engine to apply {targetGiB} GB.</span>
      ) : (
        'This matches your setting.'
      )}
    </span>
  );
}
