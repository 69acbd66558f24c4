/*
 * Tests the import with small inline texts, for what the readers do beyond plain tables: odd
 * names, default rows, Gaussian laws, noisy tables, equations, positions and instances. The helper
 * read sends a text through the whole import, so format detection, reader and model building run
 * together; networkOf and tablesOf narrow the result to the first network. The cases at the end
 * check that broken or oversized texts are refused quickly and in words that name the trouble.
 */
import { gzipSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { importNetwork } from './importNetworkFile';

/**
 * The default name ends in `.net` even for BIF or Netica texts, which does no harm because the
 * format is taken from the text.
 */
const read = (text: string, name = 'file.net') => importNetwork(new TextEncoder().encode(text), name);
const networkOf = async (text: string) => (await read(text)).model.networks[0];
const tablesOf = async (text: string) => {
  const { nodes } = await networkOf(text);
  return Object.fromEntries(nodes.map(({ id, configuration }) => [id, configuration.table]));
};

describe('BIF', () => {
  test('takes names that are no identifiers, rows by default, and numbers in every spelling', async () => {
    const text = `network unknown { property "made by hand; {" ; }
      variable "Lung Cancer (all)" { type discrete[ 2 ] { "not seen", <5 mm }; property "position = (10, 20)"; }
      variable a-b { type discrete [3] { 0 1 2 }; } // no commas
      variable a_b { type discrete [2] { (0,5], (5,10] }; }
      variable A_B { type discrete [2] { x/y, z }; }
      variable exp { type discrete [1] { only } ; }
      probability ( "Lung Cancer (all)" ) { table .25 0.75; }
      probability(a-b){table 1e-05,0.99999,0 /* none */;}
      probability ( a_b ) { table 1, 0; }
      probability ( exp ) { table 1; }
      probability ( A_B | "Lung Cancer (all)", a-b, a_b ) {
        default 0.333, 0.667;
        (<5 mm, 2, (5,10]) 0.5, 0.4;
      }`;
    // In latin1 `é` is a single byte, which is not valid UTF-8 at this place. So this covers
    // unzipping and the decoding of older encodings at once.
    const bytes = gzipSync(Buffer.from(text.replace('only', 'ol\u00e9'), 'latin1'));
    const { model, warnings } = await importNetwork(bytes, 'my model.bif.gz');
    const [{ id, name, nodes, links }] = model.networks;
    // Both endings go, `.bif` and `.gz`. The name comes from the file, although the text calls its
    // network `unknown`.
    expect([id, name]).toEqual(['my_model', 'my model']);
    // `a_b` is valid and keeps its name, though `a-b` stands before it and has to become a_b_2.
    // Letter case does not count, so `A_B` finds both a_b and a_b_2 taken and ends as A_B_3. `exp`
    // is reserved and gets a number as well.
    expect(nodes.map((node) => [node.id, node.name])).toEqual([
      ['Lung_Cancer_all', 'Lung Cancer (all)'],
      ['a_b_2', 'a-b'],
      ['a_b', 'a_b'],
      ['A_B_3', 'A_B'],
      ['exp_2', 'exp'],
    ]);
    // The comma inside `(0,5]` belongs to the name and must not split it, neither here nor in the
    // row that names `(5,10]`.
    expect(nodes.map(({ configuration }) => configuration.states)).toEqual([
      ['not seen', '<5 mm'],
      ['0', '1', '2'],
      ['(0,5]', '(5,10]'],
      ['x/y', 'z'],
      ['olé'],
    ]);
    expect(links.map(({ parent }) => parent)).toEqual(['Lung_Cancer_all', 'a_b_2', 'a_b']);
    expect(nodes[1].configuration.table!.probabilities).toEqual([[1e-5], [0.99999], [0]]);
    const [first] = nodes[3].configuration.table!.probabilities!;
    // The row for (<5 mm, 2, (5,10]) is column 1 * 6 + 2 * 2 + 1 = 11, the last of 12, and the 11
    // before it take the default. Its numbers sum to 0.9, so 0.5 is divided by 0.9.
    expect(first).toEqual([...Array(11).fill(0.333), 0.5 / 0.9]);
    // The warning uses the name from the file, not the identifier A_B_3.
    expect(warnings).toEqual([
      'The probabilities of `A_B` did not sum to 1 in every column and were scaled.',
    ]);
  });

  test('a plain table that fits both ways follows the others of its file', async () => {
    const variables = ['A', 'X', 'Y']
      .map((id) => `variable ${id} { type discrete [3] { a, b, c }; }`)
      .join('');
    // Each number triple sums to 1, and so does each set of numbers three places apart, so the
    // sums alone do not tell which way this table runs.
    const turned = 'probability (X | A) { table 0 1 0 0 0 1 1 0 0; }';
    // This one fits a single way: the triples sum to 1, but numbers three places apart give 0.1 +
    // 0.3 + 0.5 = 0.9.
    const fastest = 'probability (Y | A) { table 0.1 0.2 0.7 0.3 0.3 0.4 0.5 0.5 0; }';
    const row = async (text: string) => (await tablesOf(variables + text)).X!.probabilities![0];
    // Alone, the table is read with the states of X slowest, so its first three numbers are the
    // row of state a.
    expect(await row(turned)).toEqual([0, 1, 0]);
    // Next to Y it is read with the states of X fastest, so the row of state a takes the first
    // number of each triple: 0, 0, 1.
    expect(await row(turned + fastest)).toEqual([0, 0, 1]);
  });
});

describe('Hugin', () => {
  test('linear Gaussian nodes become normal laws, one for each state of the discrete parents', async () => {
    const { nodes } = await networkOf(`node 2nd { states = ("yes" "no"); }
      continuous node X { label = "Size"; }
      continuous node Y { }
      potential (2nd) { data = (0.2 0.8); }
      potential (X) { data = ( normal ( 1.5, 4 ) ); }
      potential (Y | 2nd X) { data = ( normal ( 1 + 2 * X, 1 ) % yes
        normal ( -X, 0.5 ) ); }`);
    // The file gives the law for yes first, but the model puts no first, so the two laws change
    // places. X is continuous and makes no partition. The second parameters are variances already,
    // so 4 stays 4.
    expect(nodes.slice(1).map(({ name, configuration }) => [name, configuration.table])).toEqual([
      ['Size', { type: 'Expression', expressions: ['Normal(1.5, 4)'] }],
      [
        'Y',
        {
          type: 'Partitioned',
          partitions: [nodes[0].id],
          expressions: ['Normal(-X, 0.5)', 'Normal(1 + (2 * X), 1)'],
        },
      ],
    ]);
  });

  test('what has no counterpart is named, and the rest still works', async () => {
    const { model, warnings } =
      await read(`class Engine { outputs = (Fails); node Fails { states = ("a" "b"); }
        potential (Fails) { data = (0.1 0.9); } }
      class Plane { inputs = (W); node W { states = ("c" "d"); } node Crash { states = ("e" "f"); }
        decision Fly { states = ("g" "h"); } utility Cost { }
        instance Left : Engine (; Stops = Fails) { position = (1 2); }
        potential (Crash | Stops Fly) { data = ((( 1 0 ) ( 0 1 )) (( 0 1 ) ( 0.5 0.5 ))); }
        potential (Fly | W) { }
        potential (Cost | Crash) { data = ( 100 0 ); } }`);
    // The utility Cost is left out. The instance Left shows up in Plane as the node Stops, which
    // takes the states of Fails in Engine.
    expect(model.networks.map(({ name, nodes }) => [name, nodes.map(({ id }) => id)])).toEqual([
      ['Engine', ['Fails']],
      ['Plane', ['W', 'Crash', 'Fly', 'Stops']],
    ]);
    // Both links lead into Crash, from Stops and from Fly. The potential of the decision Fly
    // brings none from W.
    expect(model.networks[1].links.map(({ child }) => child)).toEqual(['Crash', 'Crash']);
    expect(model.networks[0].nodes[0].configuration.output).toBe(true);
    expect(model.networks[1].nodes[3].configuration.states).toEqual(['a', 'b']);
    // A warning without a name in backticks would make exec return null and fail the test here.
    expect(warnings.map((text) => /`(\w+)`/.exec(text)![1])).toEqual(['Fly', 'Cost', 'Left']);
  });

  test('nodes keep their arrangement, and no card covers another', async () => {
    const places = [
      [100, 300],
      [180, 300],
      [140, 240],
      [140, 180],
    ];
    const text = places
      .map(([x, y], i) => `node N${i} { states = ("a" "b"); position = (${x} ${y}); }`)
      .join('');
    const { nodes } = await networkOf(text);
    const [left, right, below, lowest] = nodes.map(({ graphics }) => graphics!.graph!.position!);
    // The two nodes are 80 apart in the file, and the import has to widen that to at least 184.
    expect(right.x - left.x).toBeGreaterThanOrEqual(184);
    // The y of the file grows upwards and that of the model downwards: 240 lies below 300 and must
    // get the larger y.
    expect(below.y - left.y).toBeGreaterThanOrEqual(140);
    // Both steps are 60 in the file, so they must still be equal after the widening.
    expect(lowest.y - below.y).toBe(below.y - left.y);
    expect(below.x).toBeGreaterThan(left.x);
  });
});

describe('GeNIe', () => {
  // A root node with an even law: each word of `states` is replaced by 1/n, so `yes no` gives `0.5
  // 0.5`.
  const cause = (id: string, states = 'yes no') =>
    `<cpt id="${id}">${states
      .split(' ')
      .map((state) => `<state id="${state}"/>`)
      .join(
        '',
      )}<probabilities>${states.replace(/\w+/g, String(1 / states.split(' ').length))}</probabilities></cpt>`;

  test('a noisy-max table is written out', async () => {
    // The parameters come in threes, one for each parent state and then the leak: a0, a1, b0, b1,
    // b2, leak. The triple 0 0 1 belongs to a parent state without effect.
    const tables = await tablesOf(`<smile><nodes>${cause('A', 'a0 a1')}${cause('B', 'b0 b1 b2')}
      <noisymax id="X"><state id="high"/><state id="low"/><state id="none"/><parents>A B</parents>
      <parameters>0.5 0.3 0.2  0 0 1   0.4 0.4 0.2  0.1 0.2 0.7  0 0 1   0.1 0.1 0.8</parameters></noisymax>
      </nodes></smile>`);
    const [high, low, none] = tables.X!.probabilities!;
    // Only both causes and the leak failing leaves "none"; "high" needs one of them to bring it.
    expect(none[0]).toBeCloseTo(0.2 * 0.2 * 0.8);
    // With a0 and b0, A, B and the leak fail to bring `high` with 0.5, 0.6 and 0.9.
    expect(high[0]).toBeCloseTo(1 - 0.5 * 0.6 * 0.9);
    // Column 4 is a1 with b1, as 1 * 3 + 1 = 4. A has no effect there, so B and the leak remain:
    // `high` stays away with 0.9 * 0.9, and both `high` and `low` with 0.7 * 0.8. The chance of
    // `low` is the difference.
    expect([high[4], low[4], none[4]]).toEqual([
      expect.closeTo(1 - 0.9 * 0.9),
      expect.closeTo(0.9 * 0.9 - 0.7 * 0.8),
      expect.closeTo(0.7 * 0.8),
    ]);
    // Column 5 is a1 with b2. Neither parent has an effect, so the numbers of the leak stand
    // alone.
    expect([high[5], low[5], none[5]]).toEqual([0.1, 0.1, 0.8].map((p) => expect.closeTo(p)));
  });

  test('equations are translated where they can be', async () => {
    const { model, warnings } = await read(`<smile><nodes>${cause('A')}
      <equation id="W"><definition>W=Triangular(1,2,5)</definition></equation>
      <equation id="min"><parents>W</parents><definition>min=Normal(0,3)+If(A="yes",2,Ln(W))</definition></equation>
      <equation id="Z"><definition>Z=Bessel(min)</definition></equation>
      <equation id="O"><definition>O=constructor(min)</definition></equation></nodes></smile>`);
    const { nodes, links } = model.networks[0];
    // Triangle takes the last foreign argument second. In the next law the value added to the
    // error becomes the mean, and the deviation 3 becomes the variance 9. The two refused
    // equations fall back to Normal(0, 1).
    expect(nodes.slice(1).map(({ configuration }) => configuration.table!.expressions)).toEqual([
      ['Triangle(1, 5, 2)'],
      ['Normal(if(A == "yes", 2, ln(W)), 9)'],
      ['Normal(0, 1)'],
      ['Normal(0, 1)'],
    ]);
    // `min` lists W as its parent, but its formula also uses A, which becomes a link too. The
    // refused equations bring no link from `min`.
    expect(links.map(({ parent }) => parent)).toEqual(['W', 'A']);
    // `constructor` is a member that plain JavaScript objects inherit, so a bare lookup in a table
    // of functions would find something under that name.
    expect(warnings).toEqual([
      expect.stringMatching(/`Z`.*“Bessel” has no counterpart/),
      expect.stringMatching(/`O`.*“constructor” has no counterpart/),
    ]);
  });
});

test('Netica: ranges from levels, and functions as tables', async () => {
  const { nodes } = await networkOf(`bnet N {
    node A { states = (u, v); probs = (0.5, 0.5); title = "An \\"A\\""; };
    node T { discrete = FALSE; levels = (0, 10, 20, INFINITY); parents = (A); functable = (5, 12); };
    node F { chance = DETERMIN; states = (x, y, z); parents = (A); functable = (z, #1); }; };`);
  expect(nodes[0].name).toBe('An "A"');
  // Four levels make three ranges. The function gives 5 for u and 12 for v, which fall into the
  // first and the second range, so each column holds a single 1.
  expect(nodes[1].configuration).toMatchObject({
    type: 'ContinuousInterval',
    states: ['0 - 10', '10 - 20', '20 - Infinity'],
    table: {
      probabilities: [
        [1, 0],
        [0, 1],
        [0, 0],
      ],
    },
  });
  // For u the function names z, the last row. For v it gives `#1`, a position counted from 0,
  // which is y.
  expect(nodes[2].configuration.table!.probabilities).toEqual([
    [0, 0],
    [0, 1],
    [1, 0],
  ]);
});

const many = (count: number, text: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => text(i)).join('');
const binary = (count: number) => many(count, (i) => `variable V${i} { type discrete [2] { a, b }; }\n`);

// Three kinds of text are refused: those with broken syntax, those whose size or depth would use
// up memory or the stack, and well-formed ones that contradict themselves, as with an unknown
// parent or a circle. The huge table has 2^59 columns; the case of many tables has 20 with 2^20
// columns each.
test.each<[string, string, RegExp]>([
  ['a word', 'hello', /none of the formats/],
  ['an unclosed text', 'net { }\nnode A { states = ("a" "b); }', /^Line 2: the quotation mark/],
  ['an unclosed block', 'net { }\nnode A { states = ("a" "b");\n', /^Line 3: “}” expected/],
  ['a missing semicolon', 'net { }\nnode A {\nstates = ("a" "b")\nlabel = "x"; }', /^Line 3: “;” expected/],
  ['nested blocks', `net { ${'a { '.repeat(1e5)}`, /nested too deeply/],
  ['nested elements', `<smile>${'<a>'.repeat(1e5)}`, /nested too deeply/],
  ['open brackets', `net { } node A { states = ${'('.repeat(1e6)}`, /“;” expected/],
  ['an unclosed comment', 'network n { }\n/* variable', /^Line 2: the comment/],
  [
    'a state too many',
    'variable A { type discrete [1000000000] { a, b }; }',
    /^Line 1: “A” should have 1000000000 states/,
  ],
  ['nodes without end', `net { }${'node a { }'.repeat(1e5 + 1)}`, /more than 100000 nodes/],
  ['states without end', 'bnet N { node A { numstates = 1e300; }; };', /at most 10000 states/],
  [
    'a huge table',
    `${binary(60)}probability (V0 | ${many(59, (i) => `V${i + 1} `)}) { default 0.5 0.5; }`,
    /^Line 61: .* too large/,
  ],
  [
    'many large tables',
    `${binary(40)}${many(20, (i) => `probability (V${i} | ${many(20, (j) => `V${j + 20} `)}) { default 1 0; }\n`)}`,
    /too large/,
  ],
  ['a short row', `${binary(2)}probability (V0 | V1) { (a) 0.5; }`, /^Line 3: 2 numbers expected/],
  [
    'a text as a number',
    `${binary(1)}probability (V0) {\n table 0.5, half; }`,
    /^Line 3: a number expected, not “half”/,
  ],
  ['a negative number', `${binary(1)}probability (V0) { table 1.5, -0.5; }`, /“V0” has the probability -0.5/],
  [
    'an unknown parent',
    `${binary(1)}probability (V0 | V7) { table 1, 0; }`,
    /“V7” is a parent of “V0”, but not a node/,
  ],
  [
    'a circle',
    `${binary(3)}probability (V1 | V2) { default 1 0; } probability (V2 | V1) { default 1 0; }`,
    /^Line 2: .* circle/,
  ],
  ['a node twice', 'net { }\nnode A { }\nnode A { }', /^Line 3: there already is a node “A”/],
  ['attributes without end', `<smile ${'a'.repeat(1e6)}>`, /closed/],
  ['declarations without end', `<smile>${'<!x>'.repeat(1e5)}`, /never closed/],
])('%s is refused in words at once', async (_, text, sentence) => {
  const started = performance.now();
  // Should an import succeed, its result has no message and the next check fails, so a missing
  // refusal is noticed.
  const error = await read(text).catch((reason) => reason);
  expect(error).toMatchObject({
    message: expect.stringMatching(sentence),
    members: { reason: 'unreadable_model_file' },
  });
  // The bound is wide because it is meant for running times that explode with the length of the
  // text, not for measuring speed.
  expect(performance.now() - started).toBeLessThan(10_000);
});
