/*
 * Edits a node's asymmetric table: reusable columns called fragments, rules that choose a fragment
 * by the states of discrete parents, and a default fragment. The spec is read from the node in the
 * store and no draft is held here. The controls build a new spec, or a new rule that is placed
 * into one, and commit hands the whole of it to the store, from where it comes back as the next
 * props. The cards and choosers below are plain views that report changes upwards.
 */
import { Button } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { sumsToOne } from '../../../common/document/columnSums';
import type { Node } from '../../../common/document/documentTypes';
import { INTERVAL_TYPES } from '../../../common/document/nodeTypeClasses';
import { nodeParents, type ParentEntry } from '../../../common/document/parentCombinations';
import type { AsymmetricRule, AsymmetricSpec } from '../../../common/document/tableTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { networkById } from '../../model/document/modelLookUps';
import { namedWithStep } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import {
  conditionOn,
  fragmentSum,
  NO_ASYMMETRIC_RULES,
  normalisedFragment,
  withFragmentAdded,
  withFragmentsNormalised,
  withRuleAdded,
} from './asymmetricEdits';
import { Chooser } from './Chooser';
import { FragmentGrid } from './FragmentGrid';
import { RuleCard, withItemMoved } from './RuleCard';
import { useFormStyles } from './useFormStyles';

/** Fills a node's table from a few columns that are used again and again, and rules that say where. */
export function AsymmetricRulesEditor({ node }: { node: Node }) {
  const styles = useFormStyles();
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // Stands after the hooks, so their order stays the same whether or not the network is found.
  if (!network) return null;
  // A node without a spec is shown from the shared empty one; nothing is stored until the first
  // commit.
  const spec = node.configuration.table?.asymmetric ?? NO_ASYMMETRIC_RULES;
  const { fragments, rules, defaultFragmentId } = spec;
  // Decides whether the Normalise button appears. It is disabled when normalisedFragment gives
  // nothing for all of the uneven fragments, as there would then be nothing to commit.
  const uneven = fragments.filter((fragment) => !sumsToOne(fragmentSum(fragment)));
  const stateCount = node.configuration.states?.length ?? 0;
  // A condition compares a parent with one of its states, so parents of the interval types are not
  // offered. A node with none but such parents still has its default fragment.
  const discrete = nodeParents(network, node).filter(
    ({ configuration }) => !INTERVAL_TYPES.includes(configuration.type),
  );
  // Reduced to what the choosers need; a parent without states gets an empty list, which leaves
  // its state chooser without options.
  const parents = namedWithStep(network, node.id, discrete).map(({ id, name, configuration }) => ({
    id,
    name,
    states: configuration.states ?? [],
  }));
  // Replaces the whole spec, so callers must carry over the parts they do not change. getState()
  // is enough here because the action is merely called; the component already follows the model
  // through the hook above.
  const commit = (next: AsymmetricSpec) =>
    useModelStore.getState().setAsymmetricNpt(node.id, next, undefined, networkId);
  // Rules are changed by copying: with(), filter() and withItemMoved give a new list, and
  // fragments and default stay as they are in spec.
  const commitRules = (next: AsymmetricRule[]) => commit({ ...spec, rules: next });
  return (
    <div className={styles.form}>
      <div className={styles.head}>
        <span className={styles.title}>Fragments</span>
        {uneven.length > 0 && (
          <Button
            size="small"
            appearance="primary"
            disabled={!uneven.some(normalisedFragment)}
            onClick={() => commit(withFragmentsNormalised(spec))}
          >
            Normalise
          </Button>
        )}
      </div>
      {fragments.length > 0 && <FragmentGrid node={node} spec={spec} onChange={commit} />}
      <Button
        size="small"
        icon={<AddRegular />}
        className={styles.start}
        onClick={() => commit(withFragmentAdded(spec, stateCount))}
      >
        Add fragment
      </Button>

      <div className={styles.title}>Rules</div>
      {!parents.length && (
        <div className={styles.note}>
          No discrete parents to condition on — set the default fragment below.
        </div>
      )}
      {rules.map((rule, i) => (
        <AsymmetricRuleCard
          key={rule.id}
          rule={rule}
          parents={parents}
          fragments={fragments}
          position={i}
          count={rules.length}
          onChange={(next) => commitRules(rules.with(i, next))}
          onMove={(step) => commitRules(withItemMoved(rules, i, step))}
          onRemove={() => commitRules(rules.filter(({ id }) => id !== rule.id))}
        />
      ))}
      <Button
        size="small"
        icon={<AddRegular />}
        className={styles.start}
        disabled={!fragments.length}
        onClick={() => commit(withRuleAdded(spec, parents))}
      >
        Add rule
      </Button>
      <div className={styles.line}>
        <span className={styles.word}>Otherwise (default) →</span>
        <FragmentChooser
          label="Default fragment"
          fragments={fragments}
          value={defaultFragmentId}
          onChange={(id) => commit({ ...spec, defaultFragmentId: id })}
        />
      </div>
    </div>
  );
}

interface FragmentChooserProps {
  label: string;
  fragments: AsymmetricSpec['fragments'];
  /**
   * May be undefined, or an id that is no longer among the fragments; the options are built from
   * the existing fragments alone.
   */
  value: string | undefined;
  onChange(id: string): void;
}

function FragmentChooser({ label, fragments, value, onChange }: FragmentChooserProps) {
  return (
    <Chooser
      label={label}
      placeholder="fragment"
      unknown="—"
      value={value}
      options={fragments.map(({ id, name }) => [id, name.trim() || id] as const)}
      onChange={onChange}
    />
  );
}

interface AsymmetricRuleCardProps {
  rule: AsymmetricRule;
  parents: ParentEntry[];
  fragments: AsymmetricSpec['fragments'];
  /**
   * Counted from 0, as the index in the list of rules. Together with count, onMove and onRemove it
   * goes straight through to RuleCard.
   */
  position: number;
  count: number;
  onChange(rule: AsymmetricRule): void;
  onMove(step: -1 | 1): void;
  onRemove(): void;
}

function AsymmetricRuleCard({ rule, parents, fragments, onChange, ...card }: AsymmetricRuleCardProps) {
  const styles = useFormStyles();
  // A join other than "any", including a missing one, is treated as "all" in the header and
  // between the conditions. The chooser is hidden for a single condition, but the stored join
  // remains and applies again when a second is added.
  const { conditions, join, fragmentId } = rule;
  // Conditions have no id of their own, so they are addressed by index and the rule is passed on
  // with a new list. The remove button needs more than one condition, so this card does not empty
  // a list that had some.
  const setConditions = (next: AsymmetricRule['conditions']) => onChange({ ...rule, conditions: next });
  return (
    <RuleCard
      {...card}
      header={
        conditions.length > 1 && (
          <Chooser
            label="How the conditions join"
            value={join === 'any' ? 'any' : 'all'}
            options={[
              ['all', 'match all'],
              ['any', 'match any'],
            ]}
            onChange={(next) => onChange({ ...rule, join: next })}
          />
        )
      }
    >
      {conditions.map(({ parentId, state }, i) => {
        // Undefined when the condition names a parent that has been removed or is no longer
        // discrete; the state chooser then has no options until another parent is picked. Picking
        // a parent replaces the whole condition through conditionOn, because a state of the former
        // parent need not exist in the new one. Picking a state keeps the parentId.
        const parent = parents.find(({ id }) => id === parentId);
        return (
          <div key={i} className={styles.line}>
            {i > 0 && <span className={styles.word}>{join === 'any' ? 'or' : 'and'}</span>}
            <Chooser
              label="Parent"
              placeholder="parent"
              value={parentId}
              options={parents.map(({ id, name }) => [id, name || id] as const)}
              onChange={(id) =>
                setConditions(conditions.with(i, conditionOn(parents.find((each) => each.id === id))))
              }
            />
            <span className={styles.word}>is</span>
            <Chooser
              label="State"
              placeholder="state"
              value={state}
              options={(parent?.states ?? []).map((label) => [label] as const)}
              onChange={(label) => setConditions(conditions.with(i, { parentId, state: label }))}
            />
            {conditions.length > 1 && (
              <IconButton
                tip="Remove condition"
                icon={<DismissRegular />}
                onClick={() => setConditions(conditions.toSpliced(i, 1))}
              />
            )}
          </div>
        );
      })}
      <div className={styles.line}>
        <Button
          size="small"
          appearance="subtle"
          icon={<AddRegular />}
          disabled={!parents.length}
          onClick={() => setConditions([...conditions, conditionOn(parents[0])])}
        >
          Condition
        </Button>
        <span className={styles.line} style={{ flexWrap: 'nowrap', marginLeft: 'auto' }}>
          <span className={styles.word}>→ use</span>
          <FragmentChooser
            label="Fragment that the rule uses"
            fragments={fragments}
            value={fragmentId}
            onChange={(id) => onChange({ ...rule, fragmentId: id })}
          />
        </span>
      </div>
    </RuleCard>
  );
}
