import { useMemo, useState } from 'react';
import type { Network, Node } from '../../common/document/documentTypes';
import { parentCombinationCount, parentStates } from '../../common/document/parentCombinations';
import { bigNumberWords, isTableTooLarge, nodeTableCellCount } from '../../common/document/tableSize';
import type { TableForm } from '../../common/document/tableTypes';
import { generateNpt } from '../engine/routes/analysisRoutes';
import { useModelStore } from '../model/store/modelStore';
import { isRankedWithParents } from '../model/tables/rankedTables';
import { RANKED_PREVIEW_MAX_COLUMNS } from './tableVocabularies';

/** What came of generating a node's grid from its expression. */
interface Generated {
  generating?: boolean;
  grid?: number[][];
  error?: string;
  /** So many columns of a ranked node are not shown. */
  hiddenColumns?: number;
}

interface GeneratedGrid extends Generated {
  generate(): void;
  clear(): void;
}

const NOTHING: Generated = {};

/** The grid lives as long as the node is defined as it was when the grid was asked for. */
export function useGeneratedGrid(network: Network | undefined, node: Node, form: TableForm): GeneratedGrid {
  const definition = useMemo(() => {
    const { type, states, variables, table } = node.configuration;
    const parents = network && parentStates(network, node);
    return JSON.stringify([
      network?.id,
      node.id,
      form,
      type,
      states,
      variables,
      parents,
      expressionsOf(table),
    ]);
  }, [network, node, form]);
  const [shownFor, setShownFor] = useState(definition);
  const [generated, setGenerated] = useState(NOTHING);
  if (shownFor !== definition) {
    setShownFor(definition);
    setGenerated(NOTHING);
  }
  return {
    ...generated,
    clear: () => setGenerated(NOTHING),
    async generate() {
      if (!network || generated.generating) return;
      const refusal = refusalOf(network, node);
      if (refusal) return setGenerated(refusal);
      const asked: Generated = { generating: true };
      setGenerated(asked);
      const answer = await generatedGrid(network, node);
      // Another node, form or expression took the place of what was asked for.
      setGenerated((now) => (now === asked ? answer : now));
    },
  };
}

function expressionsOf({ expressions, partitions }: NonNullable<Node['configuration']['table']> = {}) {
  return [expressions, partitions];
}

/** A table that is too large is not asked for. */
function refusalOf(network: Network, node: Node): Generated | undefined {
  if (isRankedWithParents(network, node)) {
    const columns = parentCombinationCount(parentStates(network, node));
    if (columns > RANKED_PREVIEW_MAX_COLUMNS) return { hiddenColumns: columns };
  }
  if (!isTableTooLarge(network, node)) return undefined;
  return { error: `It would have ${bigNumberWords(nodeTableCellCount(network, node))} cells.` };
}

async function generatedGrid(network: Network, node: Node): Promise<Generated> {
  try {
    const { model } = useModelStore.getState();
    const grid = await generateNpt(model, { node: node.id, network: network.id });
    return grid?.length ? { grid } : { error: 'The engine returned no table for this node.' };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}
