import type { Model, NetworkLink, Node } from '../../../common/document/documentTypes';
import {
  DYNAMIC_NAME_PATTERN,
  dynamicLinkNames,
  isValueLink,
} from '../../../common/document/linkedValueNames';
import { isExpressionTable } from '../tables/compiledTables';

/** The target's own expressions make something of the value that the link passes. */
export function readsPassedValue(model: Model, link: NetworkLink, node: Node): boolean {
  const names = isValueLink(link) && isExpressionTable(node) ? dynamicLinkNames(model, link) : [];
  return !!node.configuration.table?.expressions?.some((text) =>
    text?.match(DYNAMIC_NAME_PATTERN)?.some((name) => names.includes(name)),
  );
}
