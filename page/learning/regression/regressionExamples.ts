import { type DelimitedTable, parseDelimitedText } from '../../../common/files/delimitedText';
import { EXPERIMENT_DESIGNS } from '../../../common/learning/experimentDesigns';
import type { RegressionKind } from '../../../common/learning/regressionKinds';

type KindName = RegressionKind['value'];

/** Header and rows. */
const MADE_UP: Partial<Record<KindName, string>> = {
  linear: `hours,experience,score
2,1,52
4,3,66
1,0,44
6,2,73
3,4,63
5,1,64
7,5,86
2,2,53
8,3,84
5,6,75`,
  logistic: `hours,practice_tests,passed
1,0,0
2,1,0
2,0,0
3,2,0
3,1,1
4,0,0
4,2,1
5,1,1
5,3,1
6,2,1
7,1,1
8,3,1
1,2,0
6,0,1`,
  poisson: `age,heavy_use,exposure,failures
2,0,12,1
5,0,12,3
1,1,6,2
8,1,12,9
3,0,12,1
6,1,12,7
4,1,6,3
9,0,12,5
2,1,12,4
7,0,6,2`,
  multinomial: `age,distance_km,mode
22,2,bike
35,12,car
41,25,car
19,1,bike
28,8,bus
55,15,car
33,5,bus
24,3,bike
47,30,car
30,6,bus
26,4,bike
38,10,bus`,
  ordinal: `wait_minutes,price,satisfaction
2,10,high
5,12,high
8,15,medium
12,11,medium
15,20,low
3,25,medium
20,18,low
6,9,high
10,14,medium
18,22,low
4,16,high
14,13,medium
9,19,medium
22,15,low
7,11,high
16,17,low
11,10,medium
5,21,medium`,
};

/** The levels of the ordinal example's outcome, lowest first. */
export const ORDINAL_PRESET_LEVELS = ['low', 'medium', 'high'];

/** Data for each kind of regression to start with, so that it can be tried at once. */
export const REGRESSION_EXAMPLES = Object.fromEntries(
  [...Object.entries(MADE_UP), ...EXPERIMENT_DESIGNS.map(({ value, example }) => [value, example])].map(
    ([kind, text]) => [kind, parseDelimitedText(text)!],
  ),
) as Record<KindName, DelimitedTable>;

/** Whether the table holds rows of one of the examples, and nothing else. */
export function isExampleData({ columns, rows }: DelimitedTable): boolean {
  return Object.values(REGRESSION_EXAMPLES).some((example) => {
    if (String(columns) !== String(example.columns)) return false;
    const known = new Set(example.rows.map(String));
    return rows.every((row) => known.has(String(row)));
  });
}
