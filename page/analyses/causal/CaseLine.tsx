/*
 * Shows what is known in a case as one line of text, with a button that unfolds the single
 * observations. Observations and held settings first get their nodes' full keys, so that the scope
 * can name them. Whether the line is unfolded is its own state, so a newly mounted line starts
 * folded.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import type { CaseFacts } from './causalCases';
import { type CausalScope, type CausalSetting, fullKeyOf } from './causalScope';
import { doText, factualWorldText, settingText } from './causalTexts';

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px', minHeight: '24px' },
  fact: {
    padding: '1px 8px',
    border: '1px solid var(--colorStatusSuccessBorder1)',
    borderRadius: '4px',
    background: 'var(--colorStatusSuccessBackground1)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  toggle: {
    minWidth: 0,
    height: '24px',
    margin: '-3px 0',
    padding: '0 4px',
    fontWeight: 400,
    textDecorationLine: 'underline',
  },
});

interface CaseLineProps {
  /**
   * The observations fill the unfolded part and also decide whether there is a button at all.
   */
  facts: CaseFacts;
  scope: CausalScope;
  /** Names of observed nodes that policies set. */
  kept?: readonly string[];
  /** The case's do() that no policy changes. */
  held?: readonly CausalSetting[];
}

/** What is known in the case, in short; the findings themselves on request. */
export function CaseLine({ facts, scope, kept, held = [] }: CaseLineProps) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  return (
    <div className={styles.line}>
      <MutedText>
        {factualWorldText(facts, kept)}
        {held.length > 0 && ` ${doText(inScope(held, scope), scope)} of the case holds under every policy.`}
      </MutedText>
      {open &&
        inScope(facts.observations, scope).map((each) => (
          <span key={each.node} className={styles.fact}>
            {scope.nameOf(each.node)} = {settingText(each, scope)}
          </span>
        ))}
      {facts.observations.length > 0 && (
        <Button
          size="small"
          appearance="transparent"
          className={styles.toggle}
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          {open ? 'Hide' : 'Show'}
        </Button>
      )}
    </div>
  );
}

/**
 * Works on copies, so the settings passed in keep their own node ids. The full key also serves as
 * the React key of each observation, so it has to be unique within the line.
 */
function inScope(settings: readonly CausalSetting[], scope: CausalScope) {
  // The node has to come after the spread, or the old id would overwrite the full key.
  return settings.map((each) => ({ ...each, node: fullKeyOf(each, scope) }));
}
