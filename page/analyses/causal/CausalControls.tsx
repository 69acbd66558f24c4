/*
 * Supplies the controls around a causal question: the choice of its nodes, its scope and the case
 * shown, and notes that explain them. The node picker and the scope switch hold no choice
 * themselves; they draw what the caller passes in and report changes back. The case picker instead
 * reads the model store and writes the choice into the analysis's settings. The switch, the note
 * on other networks and the case picker render nothing when they have nothing to offer, so a page
 * can place them without a check.
 */
import {
  Button,
  makeStyles,
  Popover,
  PopoverSurface,
  PopoverTrigger,
  Switch,
} from '@fluentui/react-components';
import { ChevronDownRegular } from '@fluentui/react-icons';
import type { Analysis } from '../../../common/document/analysisTypes';
import { counted } from '../../../common/text/countTexts';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { Chooser } from '../blocks/Choosers';
import { CasePicker } from '../pickers/CasePicker';
import { NodeCombobox } from '../pickers/NodeCombobox';
import { NodeList } from '../pickers/NodeList';
import { NodePicker } from '../pickers/NodePicker';
import { analysisCases, displayedCaseId } from './causalCases';
import type { CausalNodeEntry, CausalScope } from './causalScope';

const useStyles = makeStyles({
  several: { maxWidth: '320px', justifyContent: 'space-between', fontWeight: 400 },
  chosen: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  list: { display: 'flex', flexDirection: 'column', gap: '6px', width: 'min(360px, 80vw)', padding: '10px' },
  terms: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    maxWidth: '720px',
    margin: '0 0 4px 18px',
    color: 'var(--colorNeutralForeground2)',
  },
});

interface CausalNodePickerProps {
  scope: CausalScope;
  /** Offers these alone. */
  keys?: ReadonlySet<string>;
  /**
   * Keys in the form that the scope's entryKey gives, with the oldest choice first.
   */
  selected: readonly string[];
  /** The latest choice is the last. */
  onChange(keys: string[]): void;
  /**
   * Serves as the visible label and also as the accessible name of the list.
   */
  label: string;
  /** How many can be chosen; of more the oldest goes. */
  max?: number;
  disabled?: boolean;
}

/** A field that opens the list of the nodes that a causal question may name. */
export function CausalNodePicker({
  scope,
  keys,
  selected,
  onChange,
  label,
  max,
  disabled,
}: CausalNodePickerProps) {
  const styles = useStyles();
  const { entryKey, netById, wholeModel } = scope;
  // Without keys every entry of the scope is offered, but an empty set offers none. The filter
  // runs on the scope's own entries, before their names are extended for display.
  const eligible = scope.entries
    .filter((entry) => !keys || keys.has(entryKey(entry)))
    .map((entry) => withInputs(entry, scope));
  // A Set keeps the order of insertion, so the list receives the choices from oldest to latest.
  const chosen = new Set(selected);
  // A single choice needs no list to tick: a pick replaces the one before. The field depends on
  // the scope, since only the combobox is given the networks by id.
  if (max === 1) {
    // Callers get an array in either mode: a pick of "rain" reports ["rain"], and an empty key
    // clears the choice with [].
    const pick = (key: string) => onChange(key ? [key] : []);
    return (
      <Chooser label={label}>
        {wholeModel ? (
          <NodeCombobox
            {...{ eligible, entryKey, netById, wholeModel, disabled }}
            value={selected[0] ?? ''}
            onSelect={pick}
            ariaLabel={label}
          />
        ) : (
          <NodePicker {...{ eligible, entryKey, disabled }} selected={chosen} onPick={pick} />
        )}
      </Chooser>
    );
  }
  // Any other max, or none, leads here. The button shows the chosen names cut to its width, or
  // "Choose nodes" when joining them gives an empty text.
  return (
    <Chooser label={label}>
      <Popover positioning="below-start" trapFocus>
        <PopoverTrigger disableButtonEnhancement>
          <Button
            size="small"
            className={styles.several}
            icon={<ChevronDownRegular />}
            iconPosition="after"
            disabled={disabled}
          >
            <span className={styles.chosen}>{selected.map(scope.nameOf).join(', ') || 'Choose nodes'}</span>
          </Button>
        </PopoverTrigger>
        <PopoverSurface className={styles.list} aria-label={label}>
          <NodeList
            {...{ eligible, entryKey, netById, wholeModel, disabled, label }}
            selected={chosen}
            max={max}
            scopeNetIds={scope.networks.map(({ id }) => id)}
            onChange={(next) => onChange([...next])}
          />
        </PopoverSurface>
      </Popover>
    </Chooser>
  );
}

/** Names the inputs of other networks that the node stands for too. */
function withInputs(entry: CausalNodeEntry, { netById }: CausalScope): CausalNodeEntry {
  // Most of the work is skipped for an entry without such inputs, which is returned as the same
  // object.
  if (!entry.alsoInputs) return entry;
  const inputs = entry.alsoInputs.map(
    ({ network, node }) => `input '${node}' in '${netById.get(network)?.name || network}'`,
  );
  // A node "Rain" that also stands for input 'r' of the network 'Flood' becomes "Rain (also input
  // 'r' in 'Flood')".
  const name = `${entry.n.name || entry.n.id} (also ${inputs.join(', ')})`;
  // Both the entry and its node are copied, because the scope's entries are used elsewhere under
  // their plain names.
  return { ...entry, n: { ...entry.n, name } };
}

/** Asks about one network, or about all that are calculated together with it. */
export function WholeModelSwitch({
  scope,
  disabled,
  onChange,
}: {
  scope: CausalScope;
  disabled: boolean;
  onChange(wholeModel: boolean): void;
}) {
  // The switch is hidden, not just disabled, when the scope cannot be widened.
  if (!scope.canWholeModel) return null;
  return (
    <Chooser label="Scope">
      <Switch
        label="Whole model"
        checked={scope.wholeModel}
        disabled={disabled}
        onChange={(_, { checked }) => onChange(checked)}
      />
    </Chooser>
  );
}

/** Why nodes of some networks are not offered. */
export function OtherNetworksNote({ scope: { otherNetworks } }: { scope: CausalScope }) {
  if (!otherNetworks.length) return null;
  // A network without a name is listed by its id, so the number of names matches the count in the
  // sentence.
  const names = otherNetworks.map(({ id, name }) => name || id).join(', ');
  const verb = otherNetworks.length === 1 ? 'is' : 'are';
  return (
    <MutedText>
      {counted(otherNetworks.length, 'network')} {verb} not causal ({names}): a causal question names only
      nodes of causal networks.
    </MutedText>
  );
}

/** Chooses the case whose result is shown; nothing in a model of one case. */
export function ShowCasePicker({ analysis, disabled }: { analysis: Analysis; disabled: boolean }) {
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  // This return has to stay below the store hooks, because React needs the same hooks to run on
  // each rendering, however many cases there are.
  if (analysisCases(model).length < 2) return null;
  return (
    <Chooser label="Show case">
      <CasePicker
        ariaLabel="Show case"
        value={displayedCaseId(model, analysis, activeCaseId)}
        disabled={disabled}
        onChange={(caseId) => useModelStore.getState().updateAnalysisSettings(analysis.id, { caseId })}
      />
    </Chooser>
  );
}

/**
 * The term is also the React key of its row, so it may occur only once in a list.
 */
export interface GlossaryItem {
  term: string;
  text: string;
}

export function CausalGlossary({ items }: { items: readonly GlossaryItem[] }) {
  const styles = useStyles();
  return (
    <FoldedPart title="What does this mean?">
      <div className={styles.terms}>
        {items.map(({ term, text }) => (
          <div key={term}>
            <b>{term}</b> — {text}
          </div>
        ))}
      </div>
    </FoldedPart>
  );
}
