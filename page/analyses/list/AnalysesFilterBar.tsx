/*
 * Draws the controls that narrow, group and order the list of analyses. It keeps no state of its
 * own: a control passes a complete new settings object to onChange, and the caller hands back the
 * settings and the rows that follow from them. The full list of rows supplies the choices and
 * their counts, while the filtered list is what the bulk actions work on. Those actions change the
 * model instead of the settings.
 */
import {
  Button,
  Dropdown,
  Menu,
  MenuButton,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  Option,
  SearchBox,
  ToggleButton,
} from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { useModelLocked } from '../../widgets/useModelLocked';
import { analysisKindTitle } from '../catalogue/analysisKinds';
import { deleteAnalysesConfirmed } from '../generated/deleteAnalysesConfirmed';
import { NetworksMultiPicker } from '../pickers/NetworksMultiPicker';
import { RecomputeTheseItem } from '../recompute/RecomputeStale';
import {
  type AnalysesViewSettings,
  analysisStatusExplanations,
  analysisStatusLabels,
  hasAnalysesFilter,
} from './analysisRecordStatus';
import { type AnalysisRow, STATE_ORDER } from './groupAnalyses';

const useStyles = makeStyles({
  bar: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px 12px', fontSize: '12px' },
  set: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px' },
  label: { marginRight: '2px', color: 'var(--colorNeutralForeground2)' },
  search: { width: '160px' },
  choice: { minWidth: '130px' },
  count: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  option: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

interface AnalysesFilterBarProps {
  /**
   * The rows before filtering. Choices are derived from these, so a choice does not vanish because
   * another filter hides its rows.
   */
  rows: readonly AnalysisRow[];
  /**
   * The rows left by the filters, for the "3 of 12" count and the bulk actions.
   */
  shown: readonly AnalysisRow[];
  settings: AnalysesViewSettings;
  onChange(settings: AnalysesViewSettings): void;
}

/**
 * Gives a new list and leaves the old one untouched: ["a", "b"] toggled with "b" is ["a"], with
 * "c" it is ["a", "b", "c"]. A missing list counts as empty, and removing the last item gives an
 * empty list, not undefined. The comma after Item keeps the type parameter from being read as a
 * JSX tag.
 */
const toggled = <Item,>(list: readonly Item[] = [], item: Item) =>
  list.includes(item) ? list.filter((each) => each !== item) : [...list, item];

/** Chooses which analyses are listed, and how. */
export function AnalysesFilterBar({ rows, shown, settings, onChange }: AnalysesFilterBarProps) {
  const styles = useStyles();
  // Merges one change into the present settings, so a control need not know about the others.
  const change = (part: AnalysesViewSettings) => onChange({ ...settings, ...part });
  // A Set keeps the order in which kinds first appear in the rows. With a single kind there is
  // nothing to tell apart, and the chips are left out.
  const kinds = [...new Set(rows.map(({ a }) => a.kind))];
  // Filtering STATE_ORDER, not the rows, keeps the chips in a fixed order whatever order the rows
  // have. States that no row is in get no chip.
  const states = STATE_ORDER.filter((state) => rows.some((row) => row.state === state));
  // Switching to the active network only disables the network picker but leaves its values in the
  // settings, so the earlier choice is there again when the switch is turned off.
  return (
    <div className={styles.bar}>
      <NetworksMultiPicker
        values={settings.networks ?? []}
        onChange={(networks) => change({ networks })}
        disabled={settings.activeOnly}
        triggerStyle={{ minWidth: 150 }}
        tip="Show the analyses about these networks (an analysis of several networks shows when any of them is chosen). None chosen: every network."
      />
      <AppTooltip
        content="Show only the analyses of the network open in the editor; follows it as you move between networks."
        relationship="description"
      >
        <ToggleButton
          size="small"
          checked={!!settings.activeOnly}
          onClick={() => change({ activeOnly: !settings.activeOnly })}
        >
          Active network only
        </ToggleButton>
      </AppTooltip>
      {kinds.length > 1 && (
        <Chips
          label="Type"
          values={kinds}
          chosen={settings.kinds}
          onToggle={(kind) => change({ kinds: toggled(settings.kinds, kind) })}
          chip={(kind) => {
            const title = analysisKindTitle(kind);
            // Counted over all rows, so the number says how many there are of this kind, not how
            // many the other filters leave.
            const count = rows.filter(({ a }) => a.kind === kind).length;
            const tip = `Show ${title.toLowerCase()} (${count}); choose several to show each.`;
            return [`${title} ${count}`, tip];
          }}
        />
      )}
      <CaseFilter rows={rows} cases={settings.cases ?? []} onChange={(cases) => change({ cases })} />
      {states.length > 1 && (
        <Chips
          label="State"
          values={states}
          chosen={settings.states}
          onToggle={(state) => change({ states: toggled(settings.states, state) })}
          chip={(state) => {
            const count = rows.filter((row) => row.state === state).length;
            return [`${analysisStatusLabels[state]} ${count}`, analysisStatusExplanations[state]];
          }}
        />
      )}
      <AppTooltip content="Find analyses by title, type or network name." relationship="description">
        <SearchBox
          size="small"
          className={styles.search}
          placeholder="Search analyses"
          aria-label="Search analyses"
          value={settings.search ?? ''}
          onChange={(_, { value }) => change({ search: value })}
        />
      </AppTooltip>
      <Choice
        label="Group"
        tip="Group the analyses by the network they are about (those of several networks stand together), by type, case or state."
        options={GROUPINGS}
        value={settings.groupBy ?? 'network'}
        onChange={(groupBy) => change({ groupBy })}
      />
      <Choice
        label="Sort"
        tip="The order within each group."
        options={ORDERS}
        value={settings.sortBy ?? 'computed'}
        onChange={(sortBy) => change({ sortBy })}
      />
      {hasAnalysesFilter(settings) && (
        <span className={styles.set}>
          <span className={styles.count}>
            {shown.length} of {rows.length}
          </span>
          <ClearFilters settings={settings} onChange={onChange} />
          <ActOnShown shown={shown} />
        </span>
      )}
    </div>
  );
}

/**
 * The keys are the values kept in the settings, the texts are what the user reads, and the order
 * is that of the dropdown. No grouping needs a key of its own, because an unset groupBy means by
 * network.
 */
const GROUPINGS = { network: 'Network', kind: 'Type', case: 'Case', state: 'State', none: 'No grouping' };
const ORDERS = { computed: 'Last computed', name: 'Name', kind: 'Type' };

export function ClearFilters({ settings, onChange }: Pick<AnalysesFilterBarProps, 'settings' | 'onChange'>) {
  // The new settings are built from these two alone, so a filter added later is cleared without
  // being named here. An unset one is left out instead of being stored as undefined, and the
  // defaults go on applying.
  const { groupBy, sortBy } = settings;
  return (
    <AppTooltip
      content="Show every analysis again (the grouping and order are kept)."
      relationship="description"
    >
      <Button
        size="small"
        onClick={() => onChange({ ...(groupBy && { groupBy }), ...(sortBy && { sortBy }) })}
      >
        Clear filters
      </Button>
    </AppTooltip>
  );
}

interface ChipsProps<Value> {
  label: string;
  values: readonly Value[];
  /**
   * Nothing chosen, whether missing or empty, shows all chips unpressed.
   */
  chosen?: readonly Value[];
  onToggle(value: Value): void;
  /** The text and the tip of a value. */
  chip(value: Value): [ReactNode, string];
}

/**
 * Several chips can be pressed at once. The component only reports which one was clicked; the
 * caller works out the new list and passes it back as chosen.
 */
function Chips<Value extends string>({ label, values, chosen = [], onToggle, chip }: ChipsProps<Value>) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <span role="group" aria-label={label} className={styles.set}>
      <span className={styles.label}>{label}</span>
      {values.map((value) => {
        // Called on each render, so the counts in the text follow the rows.
        const [text, tip] = chip(value);
        return (
          <AppTooltip key={value} content={tip} relationship="description">
            <ToggleButton size="small" checked={chosen.includes(value)} onClick={() => onToggle(value)}>
              {text}
            </ToggleButton>
          </AppTooltip>
        );
      })}
    </span>
  );
}

interface CaseFilterProps {
  rows: readonly AnalysisRow[];
  /**
   * Empty means every case. The closed dropdown shows the id of a single chosen case, and a count
   * such as "3 cases" for more.
   */
  cases: string[];
  onChange(cases: string[]): void;
}

/** Only for analyses of more than one case. */
function CaseFilter({ rows, cases, onChange }: CaseFilterProps) {
  const styles = useStyles();
  // Learning networks appear among the rows but are not saved analyses, so they offer no cases to
  // choose.
  const saved = rows.filter(({ a }) => a.kind !== 'learningNetwork');
  // An analysis without a case turns into an empty array, which flatMap drops. Cases "A", none,
  // "A" and "B" thus give the two ids "A" and "B".
  const ids = [...new Set(saved.flatMap(({ a }) => analysisCaseId(a) || []))];
  if (ids.length < 2) return null;
  return (
    <AppTooltip
      content="Show the analyses computed in these cases. None chosen: every case."
      relationship="description"
    >
      <Dropdown
        multiselect
        size="small"
        className={styles.choice}
        aria-label="Cases"
        placeholder="All cases"
        value={cases.length > 1 ? `${cases.length} cases` : (cases[0] ?? '')}
        selectedOptions={cases}
        onOptionSelect={(_, { selectedOptions }) => onChange(selectedOptions)}
      >
        {ids.map((id) => (
          <Option key={id} value={id} text={id}>
            <span className={styles.option}>
              <CaseSwatch caseId={id} />
              {id}
            </span>
          </Option>
        ))}
      </Dropdown>
    </AppTooltip>
  );
}

interface ChoiceProps<Value extends string> {
  label: string;
  tip: string;
  /**
   * The type of the keys also types value and onChange, so a caller can't pass a value that has no
   * text.
   */
  options: Record<Value, string>;
  value: Value;
  onChange(value: Value): void;
}

/**
 * Picks exactly one of a fixed set. The closed dropdown repeats the label, as in "Sort: Name",
 * because no separate label stands beside it. The cast of the picked value holds because the
 * options are made from the keys of the same record.
 */
function Choice<Value extends string>({ label, tip, options, value, onChange }: ChoiceProps<Value>) {
  const styles = useStyles();
  return (
    <AppTooltip content={tip} relationship="description">
      <Dropdown
        size="small"
        className={styles.choice}
        aria-label={label}
        value={`${label}: ${options[value]}`}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => onChange(optionValue as Value)}
      >
        {Object.entries<string>(options).map(([each, text]) => (
          <Option key={each} value={each}>
            {text}
          </Option>
        ))}
      </Dropdown>
    </AppTooltip>
  );
}

/** Learning networks are left out: they are not analyses that can be locked or deleted alone. */
function ActOnShown({ shown }: { shown: readonly AnalysisRow[] }) {
  const calculating = useModelLocked();
  // Everything in the menu acts on these ids. If the filters leave only learning networks, the
  // list is empty and the button is disabled, as it is during a calculation.
  const ids = shown.filter(({ a }) => a.kind !== 'learningNetwork').map(({ a }) => a.id);
  const analyses = ids.length === 1 ? 'analysis' : 'analyses';
  const lock = (locked: boolean) => {
    // The model and the undo history are taken before the loop. squashUndoSince needs that
    // starting point to fold the changes into one undo step; taken after the loop, it would no
    // longer mark the beginning. Locking five analyses is then undone in one go.
    const { model, past, setAnalysisLocked, squashUndoSince } = useModelStore.getState();
    for (const id of ids) setAnalysisLocked(id, locked);
    squashUndoSince(model, past);
  };
  // Passes on the ids and wording that agrees in number: one id gives "Delete 1 analysis?", four
  // give "Delete 4 analyses?".
  const remove = () =>
    deleteAnalysesConfirmed(ids, {
      title: `Delete ${ids.length} ${analyses}?`,
      message: `The ${ids.length} ${analyses} shown with these filters ${ids.length === 1 ? 'is deleted with its' : 'are deleted with their'} results. You can undo it (Ctrl+Z).`,
    });
  return (
    <Menu positioning="below-end">
      <MenuTrigger disableButtonEnhancement>
        <AppTooltip content="Act on the analyses these filters show." relationship="description">
          <MenuButton size="small" disabled={!ids.length || calculating}>
            These {ids.length}…
          </MenuButton>
        </AppTooltip>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <RecomputeTheseItem ids={ids} />
          <MenuItem onClick={() => lock(true)}>Lock these</MenuItem>
          <MenuItem onClick={() => lock(false)}>Unlock these</MenuItem>
          <MenuItem data-danger onClick={remove}>
            Delete these…
          </MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
