/** Where a table keeps expressions: its own, and those of forms that it has left. */
export const EXPRESSION_PLACES = [
  'expressions.*',
  'initialExpressions.*',
  'partitionStash.expressions.*',
  'expressionStash',
];
