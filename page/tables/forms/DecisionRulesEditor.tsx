/*
 * Draws an ordered list of rules, each with a condition and an outcome, and the outcome that holds
 * when none matches. The rules are read from the model on each render, and edits go back as one
 * complete spec through commit. Two facts about the whole list steer the form: whether an outcome
 * is a distribution and whether a condition compares numbers. Each of them closes the way to the
 * other in the editors below. The end of the form shows what the rules become, which is an
 * expression or a note about a grid.
 */
import { Button } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import type { Network, Node } from '../../../common/document/documentTypes';
import { bigNumberWords, isTableTooLarge, nodeTableCellCount } from '../../../common/document/tableSize';
import type { DecisionRule, DecisionRulesSpec } from '../../../common/document/tableTypes';
import { Banner } from '../../kit/blocks/Banner';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { networkById } from '../../model/document/modelLookUps';
import { namedWithStep } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import {
  discreteParents,
  numericParents,
  rulesHaveDistribution,
} from '../../model/tables/conditionTreeEdits';
import { ruleConditionGroup } from '../../model/tables/conditionTrees';
import { compileDecisionRules } from '../../model/tables/decisionRules';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { GeneratedExpression } from '../expression/GeneratedExpression';
import { ConditionTreeEditor } from './ConditionTreeEditor';
import { comparesNumbers, copyOfRule, decisionRulesOf, newRule } from './decisionRuleEdits';
import { OutcomeEditor } from './OutcomeEditor';
import { RuleCard, withItemMoved } from './RuleCard';
import { useFormStyles } from './useFormStyles';

/** Defines a discrete node by rules that are checked one after another. */
export function DecisionRulesEditor({ node }: { node: Node }) {
  const styles = useFormStyles();
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // Stays below the hooks, which React needs in the same order on each render.
  if (!network) return null;
  const spec = decisionRulesOf(network, node);
  const { rules, otherwise } = spec;
  // A node may have no states or constants recorded; empty lists let the editors below work
  // without checks.
  const { states = [], variables = [] } = node.configuration;
  const hasDistribution = rulesHaveDistribution(spec);
  // One comparison in any rule is enough, since all rules share one table. It is looked for in the
  // group made by ruleConditionGroup, the same form the editor shows.
  const comparing = rules.some((rule) => comparesNumbers(ruleConditionGroup(rule)));
  // One context serves all rules, so a distribution in a single outcome hides the comparison
  // button in each of them. In return, distributionAllowed is off while anything compares numbers.
  // A spec that already has both is still shown, with the warning.
  const context = {
    numericParents: namedWithStep(network, node.id, numericParents(network, node)),
    discreteParents: namedWithStep(network, node.id, discreteParents(network, node)),
    constants: variables,
    numericAllowed: !hasDistribution,
  };
  // Reads the store at the time of the event and needs no subscription for it.
  const commit = (next: DecisionRulesSpec) =>
    useModelStore.getState().setDecisionRules(node.id, next, undefined, networkId);
  // Replaces the list and keeps the Otherwise outcome. The array must be a new one, as the callers
  // make with toSpliced, with or a spread, because the current one belongs to the model.
  const commitRules = (next: DecisionRule[]) => commit({ ...spec, rules: next });
  return (
    <div className={styles.form}>
      {comparing && hasDistribution && (
        <Banner intent="warning">
          <b>These rules will not all be applied.</b> A distribution outcome makes this table a grid over the
          discrete parents' states, which cannot express a numeric threshold — so every rule using one is
          ignored. Either change the distribution outcomes back to a single state, or remove the numeric
          conditions.
        </Banner>
      )}
      {rules.length > 1 && (
        <div className={styles.note}>
          Checked top to bottom — the first matching rule wins. Reorder with ↑ ↓.
        </div>
      )}
      {rules.map((rule, i) => {
        // Conditions are shown from this derived group. An edit stores the whole tree as condition
        // and empties conds in the same step, so the rule doesn't hold its conditions twice.
        const tree = ruleConditionGroup(rule);
        // Copies the list with only rule i replaced; the other rules remain the same objects.
        const change = (changes: Partial<DecisionRule>) =>
          commitRules(rules.with(i, { ...rule, ...changes }));
        // Cards are keyed by the rule's id and not by position, so a moved rule takes its card
        // along. A duplicate goes right behind its source: copying A in A, B gives A, A, B. As the
        // first match wins, that place leaves the order of the others unchanged.
        return (
          <RuleCard
            key={rule.id}
            position={i}
            count={rules.length}
            onMove={(step) => commitRules(withItemMoved(rules, i, step))}
            onDuplicate={() => commitRules(rules.toSpliced(i + 1, 0, copyOfRule(rule)))}
            onRemove={() => commitRules(rules.toSpliced(i, 1))}
          >
            <ConditionTreeEditor
              tree={tree}
              context={context}
              onChange={(condition) => change({ condition, conds: [] })}
            />
            {!tree.children.length && (
              <div className={styles.note}>
                Always applies (no conditions) — add one above, or use as a catch-all before Otherwise.
              </div>
            )}
            <div className={styles.line}>
              <span className={styles.word}>→ then</span>
              <OutcomeEditor
                outcome={rule.outcome}
                states={states}
                distributionAllowed={!comparing}
                onChange={(outcome) => change({ outcome })}
              />
            </div>
          </RuleCard>
        );
      })}
      <div className={styles.line}>
        <span className={styles.word}>Otherwise →</span>
        <OutcomeEditor
          outcome={otherwise}
          states={states}
          distributionAllowed={!comparing}
          onChange={(outcome) => commit({ ...spec, otherwise: outcome })}
        />
      </div>
      {hasDistribution ? (
        <TitledBlock title="Compiles to">
          <div className={styles.note}>{gridNote(network, node)}</div>
        </TitledBlock>
      ) : (
        <GeneratedExpression text={compiledExpression(network, node, spec)} />
      )}
      <Button
        size="small"
        icon={<AddRegular />}
        className={styles.start}
        onClick={() => commitRules([...rules, newRule(states)])}
      >
        Add rule
      </Button>
      {!context.numericParents.length && !context.discreteParents.length && (
        <div className={styles.note}>
          No numeric or discrete parents to condition on — set the Otherwise outcome, or add parents.
        </div>
      )}
    </div>
  );
}

/**
 * Gives the text for the preview, or null when there is no expression to show. It is used only
 * while no outcome is a distribution.
 */
function compiledExpression(network: Network, node: Node, spec: DecisionRulesSpec) {
  try {
    const compiled = compileDecisionRules(network, node, spec);
    // Rules may compile to another type of table, which has no single text; the preview then gets
    // null, just as it does after an error.
    return compiled.type === 'Expression' ? compiled.expressions[0] : null;
  } catch {
    // A damaged record can't be written.
    return null;
  }
}

/**
 * Explains the grid that a distribution outcome leads to. Parents with 3 and 4 states make 12
 * columns, and one more with 2 states makes 24.
 */
function gridNote(network: Network, node: Node) {
  const start =
    'A distribution outcome has no expression form: it fills a grid with one column per parent-state combination';
  const end = 'Deterministic outcomes compile to a single expression instead.';
  // The size decides between the general warning about growth and the one that names this node's
  // number of cells.
  if (!isTableTooLarge(network, node))
    return `${start}, which grows exponentially with the number of discrete parents and cannot be binary-factorised. ${end}`;
  // Counted only for a table that is too large, as the other text has no number in it.
  const cells = bigNumberWords(nodeTableCellCount(network, node));
  return (
    `${start}. For this node that is ${cells} cells, which is too large to build — the table is left as it is ` +
    `and the node is flagged until you define it with an expression. ${end}`
  );
}
