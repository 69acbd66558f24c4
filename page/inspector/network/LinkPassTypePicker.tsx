/*
 * Lets the user change what an existing link passes, from one flat list of marginals, statistics
 * and states. Each choice is a string that holds the kind and, after a colon, its detail:
 * passOptions writes these strings, chosenOption derives the one for the stored link, and choose
 * takes it apart again to call the store. The three have to agree on the format, or the current
 * choice won't be found in the list. A percentile field follows when that statistic is chosen.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { combinedLabel, ONE_WAY_EXAMPLES, ONE_WAY_LABEL } from '../../calculation/architecture/linkKindTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import {
  linkSourceInfo,
  SUMMARY_STATISTIC_LABELS,
  SUMMARY_STATISTICS,
  summaryOfLink,
} from '../../model/links/linkStatistics';
import { useModelStore } from '../../model/store/modelStore';
import { mayPassForwardOnly } from '../../rules/links/linkMechanism';
import { LinkPercentileField, linkEditorKind } from './LinkKindChooser';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '8px' },
  // As wide as that of the list below it.
  label: { minWidth: '40px' },
  list: { flex: 1, minWidth: 0 },
});

/** What a single link passes. */
export function LinkPassTypePicker({ link }: { link: NetworkLink }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const options = passOptions(model, particle, link);
  const chosen = chosenOption(link);
  // A stored choice may be absent from the options, such as a one-way link where the rules don't
  // allow one. It is then still named, though no entry in the list is marked.
  const shown = options.find(({ value }) => value === chosen)?.label ?? labelOfMissing(link);
  const isOutOfDynamic = isDynamicNetwork(networkById(model, link.sourceNetwork));
  const { setCrossLinkSummary } = useModelStore.getState();
  // The one-way examples are left out for a source in a dynamic network; there, as for the other
  // kinds, the tooltip repeats the shown label.
  return (
    <>
      <AppTooltip
        relationship="description"
        content={link.type === 'MarginalForward' && !isOutOfDynamic ? ONE_WAY_EXAMPLES : shown}
      >
        <div className={styles.line}>
          <span className={styles.label}>Passes</span>
          <Dropdown
            size="small"
            aria-label="Passes"
            className={styles.list}
            style={{ minWidth: 0 }}
            value={shown}
            selectedOptions={[chosen]}
            onOptionSelect={(_, { optionValue }) => optionValue && choose(link, optionValue)}
          >
            {options.map(({ value, label }) => (
              <Option key={value} value={value}>
                {label}
              </Option>
            ))}
          </Dropdown>
        </div>
      </AppTooltip>
      {chosen === 'summary:percentile' && (
        <LinkPercentileField
          percentile={link.percentile}
          onChange={(percentile) => setCrossLinkSummary(link, 'percentile', percentile)}
        />
      )}
    </>
  );
}

function passOptions(model: Model, particle: boolean, link: NetworkLink) {
  const { summary, state, states } = linkSourceInfo(model, link.sourceNetwork, link.sourceNode);
  // The marginals are offered unconditionally, the rest by rule or source. A source with the
  // states Low and High adds 'State:Low' and 'State:High'.
  return [
    { value: 'Marginals', label: combinedLabel(model, particle, link) },
    ...(mayPassForwardOnly(model, particle, link)
      ? [{ value: 'MarginalForward', label: ONE_WAY_LABEL }]
      : []),
    ...(summary ? SUMMARY_STATISTICS.map(({ value, label }) => ({ value: `summary:${value}`, label })) : []),
    ...(state ? states.map((each) => ({ value: `State:${each}`, label: `State: ${each}` })) : []),
  ];
}

function chosenOption(link: NetworkLink): string {
  const kind = linkEditorKind(link.type);
  if (kind === 'state') return `State:${link.passState ?? ''}`;
  // A link without a type is 'Marginals' here, as in linkEditorKind, so it matches the first
  // option.
  return kind === 'summary' ? `summary:${summaryOfLink(link)}` : (link.type ?? 'Marginals');
}

/** The link passes what is no longer offered: its source or the engine is another one now. */
function labelOfMissing(link: NetworkLink) {
  const kind = linkEditorKind(link.type);
  if (kind === 'state') return `State: ${link.passState ?? ''}`;
  // The last case is left to one-way links, since the marginals are found among the options.
  return kind === 'summary' ? SUMMARY_STATISTIC_LABELS[summaryOfLink(link)] : ONE_WAY_LABEL;
}

function choose(link: NetworkLink, option: string) {
  const { setCrossLinkType, setCrossLinkSummary } = useModelStore.getState();
  // Splits at the first colon alone, so a state named 'a:b' survives: 'State:a:b' gives 'State'
  // and 'a:b'. 'Marginals' has no colon and leaves the detail undefined.
  const at = option.indexOf(':');
  const [kind, detail] = at < 0 ? [option] : [option.slice(0, at), option.slice(at + 1)];
  // The ! holds because passOptions puts a statistic after each 'summary:'. The link's percentile
  // goes along whichever statistic is chosen.
  if (kind === 'summary') setCrossLinkSummary(link, detail!, link.percentile);
  else setCrossLinkType(link, kind as NetworkLinkType, detail);
}
