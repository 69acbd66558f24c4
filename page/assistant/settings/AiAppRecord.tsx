/*
 * Shows one AI app with its two permissions: using the modeller, and reading results. The
 * component keeps no answers of its own. Every switch and the forget button send a change that
 * names the app by its key, and the rows show whatever record the parent passes in next.
 */
import { makeStyles } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { agentDisplayName, agentKey, isQuestionOpen } from '../../../common/bridge/agentConsent';
import type { AgentConsentChange, AgentConsentRecord } from '../../../common/bridge/agentTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ConsentToggleRow } from './AiAppsToggleRow';

const useStyles = makeStyles({
  record: {
    display: 'flex',
    alignItems: 'flex-start',
    gap: '8px',
    padding: '10px 0',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '16px',
    ':first-child': { marginTop: '8px' },
    ':last-child': { borderBottom: '1px solid var(--colorNeutralStroke2)' },
  },
  app: { flex: 1, minWidth: 0 },
  path: {
    display: 'block',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: '11px',
    color: 'var(--colorNeutralForeground3)',
  },
  results: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: '10px',
    marginTop: '6px',
  },
  forget: { marginTop: '-4px' },
  unasked: { fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
});

/**
 * The record tells “no” from “not answered”: allowed is null until the user decides, and results
 * is undefined until that question was put. The notes in the row depend on the difference, so
 * neither value may be turned into false on the way here.
 */
interface AiAppRecordProps {
  agent: AgentConsentRecord;
  /** Whether AI apps may use the modeller at all. */
  enabled: boolean;
  send(change: AgentConsentChange): void;
}

/** A program that asked to use the modeller, and what the user answered. */
export function AiAppRecord({ agent, enabled, send }: AiAppRecordProps) {
  const styles = useStyles();
  const { script, runtime, path, allowed, results, askedAt } = agent;
  // Goes with every change that is sent, so that the receiver knows which app is meant.
  const key = agentKey(agent);
  // With enabled off, both switches look off and are locked, but the stored answers are left
  // alone: an app with allowed true shows as on again once enabled returns. The results switch
  // also needs allowed, so refusing the app turns it off on screen whatever results says. For an
  // app run from a script, the line names the script and its runtime, such as “server.js, run by
  // node”, and the tooltip gives the full path of the program; without a runtime, the line shows
  // that path too.
  return (
    <li className={styles.record}>
      <ConsentToggleRow
        strong
        className={styles.app}
        label={agentDisplayName(agent)}
        checked={enabled && allowed === true}
        disabled={!enabled}
        onChange={(allow) => send({ op: 'decide', key, allowed: allow })}
      >
        <AppTooltip
          relationship="inaccessible"
          maxWidth={480}
          content={script ? [script, <br key="break" />, `run by ${path}`] : path}
        >
          <span className={styles.path}>{script ? `${script}, run by ${runtime || path}` : path}</span>
        </AppTooltip>
        {allowed === null && (
          <div>
            {isQuestionOpen(askedAt)
              ? 'Not answered yet: Zorvik’s dialog is asking.'
              : 'Not answered yet: Zorvik asks again when the app next uses it.'}
          </div>
        )}
        <div className={styles.results}>
          <ConsentToggleRow
            label="Can read results"
            checked={enabled && allowed === true && results === true}
            disabled={!enabled || !allowed}
            onChange={(allow) => send({ op: 'results', key, allowed: allow })}
          />
          {allowed && results === undefined && (
            <span className={styles.unasked}>
              Not asked yet: Zorvik asks the first time a calculation produces figures.
            </span>
          )}
        </div>
      </ConsentToggleRow>
      <IconButton
        className={styles.forget}
        icon={<DeleteRegular />}
        tip="Forget this app: it is asked again when it next connects"
        onClick={() => send({ op: 'forget', key })}
      />
    </li>
  );
}
