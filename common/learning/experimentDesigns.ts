/** A column's part in a design; for an interaction `name` is the interaction's own. */
interface DesignFactor {
  /**
   * For a plain factor this has to match a header of the example exactly, as 'blend' does in
   * `blend,process,yield`. 'temperature × catalyst' is no header, so its data must be found
   * through the two names in `interaction`.
   */
  name: string;
  /**
   * The treatments are fixed here, while blends, blocks, plots and subjects are random. Among the
   * entries below, slopes and nesting occur only on random factors and an interaction only on a
   * fixed one.
   */
  effect: 'fixed' | 'random';
  /** The column in which this one is nested. */
  nestedIn?: string;
  /** The columns that get random slopes. */
  slopes?: readonly string[];
  /** The columns that the interaction multiplies. */
  interaction?: readonly string[];
}

/**
 * The example and the factors form a pair: a header renamed in one has to be renamed in the other,
 * since plain strings link them and the compiler can't notice a mismatch.
 */
export interface ExperimentDesign {
  /**
   * The key that `experimentDesignEntry` looks up. A new design needs a member here as well as an
   * entry in the list, and each entry needs a value of its own, because a lookup stops at the
   * first match.
   */
  value: 'blockDesign' | 'splitPlot' | 'repeatedMeasures' | 'factorial';
  label: string;
  description: string;
  /** CSV text with a header line. */
  example: string;
  /** Holds for the example's columns. */
  factors: readonly DesignFactor[];
  /** Where the example was published; null when it is made up. */
  source: string | null;
}

/**
 * The measured column, such as `yield` or `score`, is in no factor list. Labels may repeat across
 * blocks: W1 occurs in I, II and III, so only `nestedIn: 'block'` tells that the split plot has 3
 * × 2 = 6 whole plots and not two. `week` is named only as a slope of `subject`. The CSV rows
 * start at the left margin because indentation inside a template literal would become part of the
 * data.
 */
export const EXPERIMENT_DESIGNS: readonly ExperimentDesign[] = [
  {
    value: 'blockDesign',
    label: 'Randomised block experiment',
    description:
      'Treatments compared within blocks (batches, fields, days): the treatment a fixed effect, the blocks random ' +
      'effects, so block-to-block variation does not cloud the treatment comparison.',
    example: `blend,process,yield
1,A,89
1,B,88
1,C,97
1,D,94
2,A,84
2,B,77
2,C,92
2,D,79
3,A,81
3,B,87
3,C,87
3,D,85
4,A,87
4,B,92
4,C,89
4,D,84
5,A,79
5,B,81
5,C,80
5,D,88`,
    factors: [
      { name: 'process', effect: 'fixed' },
      { name: 'blend', effect: 'random' },
    ],
    source:
      'penicillin yields of four processes in five blends of corn steep liquor: G. E. P. Box, W. G. Hunter and ' +
      'J. S. Hunter, Statistics for Experimenters, Wiley, 1978.',
  },
  {
    value: 'splitPlot',
    label: 'Split-plot experiment',
    description:
      'A hard-to-change factor applied to whole plots, an easy one to subplots within them: blocks and whole plots ' +
      'are random effects (the whole plot nested in its block), both treatments fixed.',
    example: `block,irrigation,plot,variety,yield
I,low,W1,V1,39.8
I,low,W1,V2,42.7
I,low,W1,V3,45.6
I,high,W2,V1,47.9
I,high,W2,V2,50.5
I,high,W2,V3,52.8
II,low,W1,V1,42.5
II,low,W1,V2,44.1
II,low,W1,V3,46.9
II,high,W2,V1,48.9
II,high,W2,V2,52.6
II,high,W2,V3,55.1
III,low,W1,V1,43.7
III,low,W1,V2,46.5
III,low,W1,V3,49.3
III,high,W2,V1,50.1
III,high,W2,V2,53.8
III,high,W2,V3,56.3`,
    factors: [
      { name: 'irrigation', effect: 'fixed' },
      { name: 'variety', effect: 'fixed' },
      { name: 'block', effect: 'random' },
      { name: 'plot', effect: 'random', nestedIn: 'block' },
    ],
    source: null,
  },
  {
    value: 'repeatedMeasures',
    label: 'Repeated measures',
    description:
      'Each subject measured several times: subjects are random effects with their own starting level and their own ' +
      'trend over time (random slopes); the treatment is fixed.',
    example: `subject,treatment,week,score
S1,control,0,46.8
S1,control,1,48.0
S1,control,2,48.1
S1,control,3,49.0
S2,control,0,50.4
S2,control,1,51.7
S2,control,2,52.0
S2,control,3,53.6
S3,control,0,51.7
S3,control,1,52.5
S3,control,2,53.3
S3,control,3,53.7
S4,drug,0,51.3
S4,drug,1,54.0
S4,drug,2,57.3
S4,drug,3,60.1
S5,drug,0,49.2
S5,drug,1,52.8
S5,drug,2,55.7
S5,drug,3,58.6
S6,drug,0,50.5
S6,drug,1,52.9
S6,drug,2,55.4
S6,drug,3,58.5`,
    factors: [
      { name: 'treatment', effect: 'fixed' },
      { name: 'subject', effect: 'random', slopes: ['week'] },
    ],
    source: null,
  },
  {
    value: 'factorial',
    label: 'Two-way factorial experiment',
    description:
      'Every combination of two treatments, replicated: both fixed, with their interaction - whether the effect of ' +
      'one depends on the level of the other.',
    example: `temperature,catalyst,yield
low,C1,19.6
low,C1,20.3
low,C2,21.5
low,C2,22.5
mid,C1,22.2
mid,C1,22.9
mid,C2,26.1
mid,C2,26.6
high,C1,24.4
high,C1,25.1
high,C2,31.7
high,C2,33.1`,
    factors: [
      { name: 'temperature', effect: 'fixed' },
      { name: 'catalyst', effect: 'fixed' },
      { name: 'temperature × catalyst', effect: 'fixed', interaction: ['temperature', 'catalyst'] },
    ],
    source: null,
  },
];

/** The design of a regression preset; undefined when the preset is no design. */
export function experimentDesignEntry(preset: string | undefined): ExperimentDesign | undefined {
  // An undefined preset equals no value, so it needs no check of its own. The result is the shared
  // entry itself, not a copy.
  return EXPERIMENT_DESIGNS.find((design) => design.value === preset);
}
