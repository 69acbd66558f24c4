/*
 * Lists the nodes whose tables hold an expert's answers, sends the chosen one off together with
 * the regression, and hands the coefficient priors that come back to the parent. Choosing a table
 * only sets `chosen`; the request waits for the button, which runs `use`. The result is kept in
 * two places: the parent holds `value`, from which the number of coefficients is told, and
 * `answer` stays here for the terms that were not matched. Those terms are therefore gone once the
 * control is mounted anew, while the start itself remains.
 */
import { Button, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ElicitedPriors } from '../../../common/routes/elicitationRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { fetchElicitationPriors } from '../../elicitation/fit/elicitationClient';
import { fitRequest } from '../../elicitation/fit/fitRequest';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import type { ElicitedStart } from './regressionForm';

const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '6px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  tables: { minWidth: '200px' },
});

interface ElicitedStartControlProps {
  value: ElicitedStart | undefined;
  onChange(value: ElicitedStart | undefined): void;
  /** The regression without an elicited start; throws while something is missing. */
  makeSpec(): GlmSpec;
  disabledReason?: string;
}

/**
 * Joins both ids, since the dropdown knows its options by one string: network `n1` and node `a`
 * give `n1/a`. The saved start and the listed tables both go through it, so that they can be
 * compared.
 */
const keyOf = ({ network, node }: ElicitedStart['from']) => `${network}/${node}`;

/** Lets the coefficients start from what an expert said about a node's table. Nothing when no one was asked. */
export function ElicitedStartControl({
  value,
  onChange,
  makeSpec,
  disabledReason,
}: ElicitedStartControlProps) {
  const styles = useStyles();
  const networks = useModelStore((state) => state.model.networks);
  // `value` gives the first choice only. If the parent changes it later, the dropdown stays where
  // it is.
  const [chosen, setChosen] = useState(value && keyOf(value.from));
  const [answer, setAnswer] = useState<ElicitedPriors>();
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  // `request` is a function so that the body for the server is built on the click, not for each
  // table at each render. The network's name joins the label only where several networks could
  // hold nodes of the same name.
  const tables = networks.flatMap((network) =>
    network.nodes.flatMap((node) => {
      const record = node.configuration.table?.elicitation;
      if (!record?.answers.length) return [];
      const from = { network: network.id, node: node.id };
      const label = `${node.name || node.id}${networks.length > 1 ? ` (${network.name})` : ''}`;
      return [{ ...{ from, key: keyOf(from), label }, request: () => fitRequest(network, node, record) }];
    }),
  );
  // A start whose table is gone still shows the control, as its Clear button is the way to drop it
  // here. The hooks stand above this return because they must run at every render.
  if (!tables.length && !value) return null;
  // Undefined when nothing is chosen or the chosen table is no longer listed; the dropdown then
  // shows its placeholder and the button is disabled.
  const table = tables.find(({ key }) => key === chosen);

  const use = async () => {
    if (!table) return;
    setBusy(true);
    setError('');
    // `makeSpec` has to run inside the try: it throws for an incomplete regression, and its
    // message then reaches the banner like that of a failed request. `onChange` comes last, so a
    // failure leaves the earlier start in place.
    try {
      const priors = await fetchElicitationPriors(table.request(), makeSpec());
      setAnswer(priors);
      onChange({ from: table.from, coefPriors: priors.coefPriors });
    } catch (problem) {
      setError((problem as Error).message);
    } finally {
      setBusy(false);
    }
  };
  const clear = () => {
    onChange(undefined);
    setAnswer(undefined);
    setChosen(undefined);
  };
  return (
    <div className={styles.part}>
      <div className={styles.row}>
        Start the coefficients from an elicited table
        <Dropdown
          size="small"
          className={styles.tables}
          aria-label="Elicited table"
          placeholder="None"
          disabled={!!disabledReason}
          value={table?.label ?? ''}
          selectedOptions={chosen ? [chosen] : []}
          onOptionSelect={(_, { optionValue }) => setChosen(optionValue)}
        >
          {tables.map(({ key, label }) => (
            <Option key={key} value={key}>
              {label}
            </Option>
          ))}
        </Dropdown>
        <Button size="small" disabled={!table || busy || !!disabledReason} onClick={use}>
          Use its coefficients
        </Button>
        {value && (
          <Button size="small" appearance="subtle" onClick={clear}>
            Clear
          </Button>
        )}
      </div>
      {disabledReason && <MutedText>{disabledReason}</MutedText>}
      {value && (
        <div>
          {counted(Object.keys(value.coefPriors).length, 'coefficient')} start from the elicited table; the
          rest keep the prior above.
        </div>
      )}
      {value && !!answer?.unmatched.length && (
        <div>Not matched: {answer.unmatched.map(({ term, reason }) => `${term} (${reason})`).join('; ')}</div>
      )}
      {error && <Banner intent="error">{error}</Banner>}
    </div>
  );
}
