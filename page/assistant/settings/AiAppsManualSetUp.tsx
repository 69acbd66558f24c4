/*
 * Shows the command for connecting an unlisted AI app by hand and copies it in one of three forms.
 * The texts come ready-made in entry; the component picks one by the part of the clicked button
 * and then marks that button as copied for a moment.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { CopyRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { AgentClientList } from '../../../common/bridge/agentTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard } from '../../kit/text/clipboardText';

const useStyles = makeStyles({
  text: { margin: '14px 0 8px', fontSize: '12px', lineHeight: '16px' },
  command: {
    display: 'block',
    marginBottom: '8px',
    padding: '6px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11px',
    lineHeight: '16px',
    overflowWrap: 'anywhere',
    userSelect: 'text',
  },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: '6px' },
});

const COPIED_MS = 1500;

/**
 * The list may come without an entry, so the caller has to check for one before rendering this.
 */
type Entry = NonNullable<AgentClientList['entry']>;

/**
 * Each part is both the React key and the name of the field of entry that is copied, so a new
 * button needs a field of the same name.
 */
const COPIES: { part: 'command' | 'json' | 'toml'; label: string; tip?: string }[] = [
  { part: 'command', label: 'Copy command' },
  {
    part: 'json',
    label: 'Copy as JSON',
    tip: 'For apps whose MCP settings are a JSON file, such as Claude Desktop or Cursor',
  },
  { part: 'toml', label: 'Copy as TOML', tip: 'For apps whose MCP settings are a TOML file, such as Codex' },
];

/** What to enter in an AI app that is not listed. */
export function AiAppsManualSetUp({ entry }: { entry: Entry }) {
  const styles = useStyles();
  // An object, not a bare string, so that copying the same part twice is a new value and starts
  // the effect again. Copied at 0 ms and again at 1000 ms, the label changes back at 2500 ms, not
  // at 1500.
  const [copied, setCopied] = useState<{ part: string }>();
  useEffect(() => {
    const timer = copied && setTimeout(() => setCopied(undefined), COPIED_MS);
    // Stops the earlier timer before a new one starts, and also on unmount. With nothing copied,
    // timer is undefined, which clearTimeout ignores.
    return () => clearTimeout(timer);
  }, [copied]);
  // A button says “Copied” only if copyToClipboard gave a truthy result; otherwise its label
  // stays.
  return (
    <>
      <p className={styles.text}>
        For an AI app not listed here, open its MCP settings, add a server named <strong>{entry.name}</strong>{' '}
        and give it this command, with no arguments:
      </p>
      <code className={styles.command}>{entry.command}</code>
      <div className={styles.buttons}>
        {COPIES.map(({ part, label, tip }) => (
          <AppTooltip key={part} content={tip} relationship="description">
            <Button
              size="small"
              icon={part === 'command' ? <CopyRegular /> : undefined}
              onClick={async () => (await copyToClipboard(entry[part])) && setCopied({ part })}
            >
              {copied?.part === part ? 'Copied' : label}
            </Button>
          </AppTooltip>
        ))}
      </div>
    </>
  );
}
