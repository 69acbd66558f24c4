/*
 * Lists the terms of a fit in two columns, what each is and what it does, in the order the fit
 * gives them. It asks for only the terms, family and link, so a fit of answers and a reading of a
 * table can both be shown. Ids and states are turned into words here before describeTerm writes
 * the text.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Fragment } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationFit } from '../../../common/routes/elicitationRouteTypes';
import { factorValueWords } from '../record/answerTexts';
import { factorNode } from '../record/questionCases';
import { describeTerm } from '../record/termTexts';

const useStyles = makeStyles({
  terms: {
    display: 'grid',
    gridTemplateColumns: 'max-content minmax(0, 1fr)',
    columnGap: '16px',
    rowGap: '2px',
    fontSize: '12px',
    lineHeight: '16px',
    fontVariantNumeric: 'tabular-nums',
  },
  open: { color: 'var(--colorNeutralForeground3)' },
});

interface FittedTermsProps {
  network: Network;
  node: Node;
  fit: Pick<ElicitationFit, 'terms' | 'family' | 'link'>;
}

/** What each part of the fitted model does. */
export function FittedTerms({ network, node, fit }: FittedTermsProps) {
  const styles = useStyles();
  const nameOf = (id: string) => factorNode(network, id)?.name ?? id;
  const states = node.configuration.states ?? [];
  return (
    <div className={styles.terms}>
      {fit.terms.map((term) => {
        const { parent, state } = term;
        // The state is tested against undefined, so a falsy one such as 0 is still put into words.
        // The words then go into a copy, and the fit's own term stays as it was.
        const words = parent && state !== undefined && factorValueWords(factorNode(network, parent), state);
        const { what, effect } = describeTerm(words ? { ...term, state: words } : term, fit, nameOf, states);
        // Only an explicit false greys a term; one without the flag looks identified.
        const className = mergeClasses(term.identified === false && styles.open);
        return (
          <Fragment key={term.key}>
            <span className={className}>{what}</span>
            <span className={className}>{effect}</span>
          </Fragment>
        );
      })}
    </div>
  );
}
