/*
 * Finds the explanatory text for a function of the engine by its name in expressions. The lookup
 * asks the table of laws first, then the local table of functions that are no law, and gives an
 * empty object when neither has the name. Its result type makes the fields of both kinds optional,
 * so a caller has to allow for a missing description, formula or parameter list whichever table
 * answered. Two shared sentences on what is drawn afresh and what is shared are built into several
 * descriptions once, as the module loads; after that a lookup only reads.
 */
import { tex } from '../../../common/functions/functionRow';
import { type FunctionHelp, LAW_HELP, type LawHelp } from './lawHelp';

/** What people read about a function that is no law. */
interface BuilderHelp extends FunctionHelp {
  /** The arguments shown after its name. */
  template?: string;
  /** The arguments that name a node, by position, for editors that offer nodes there. */
  nodeArguments?: readonly number[];
}

/** The help of an engine function by its name in expressions; empty for a name without any. */
export function functionHelp(token: string): Partial<LawHelp & BuilderHelp> {
  // The own-property test keeps inherited names out: with a plain index or the in operator, a
  // token such as toString would find a method of Object.prototype and pass it on as help. It does
  // not narrow the token's type, hence the cast, which holds only behind this test. Normal is
  // answered here, while nFold falls through to the next line.
  if (Object.hasOwn(LAW_HELP, token)) return LAW_HELP[token as keyof typeof LAW_HELP];
  // The table is a const declared further down, which works because this body runs only when
  // called; a call before the module has finished loading would throw. An unknown name gives a new
  // empty object, not undefined, so that fields can be read from the result without a check.
  return Object.hasOwn(BUILDER_HELP, token) ? BUILDER_HELP[token] : {};
}

/**
 * Has to stand above the table, whose template literals read it while the module loads. With three
 * events, an ancestor read only by the severity is drawn three times, but one that another node
 * reads is drawn once and used in all three.
 */
const SHARED_DRAWS =
  'Each event draws the severity and every ancestor read only by the severity afresh, while an ancestor that other nodes read is shared by all events. Put per-event randomness under the severity, shared randomness in an ancestor that other nodes read. Totals of the same events, such as what is paid and what is kept of each loss, do not count as other nodes.';

/**
 * Goes only into the two functions that take a column of a data table. CountTrue has a number n in
 * place of a column, so it words its own rule about copies.
 */
const SAME_ITEMS =
  'All counts and losses that name the same column and the same unit node are of the same items; those of another unit node draw items of their own.';

/**
 * Keys must match the token exactly, capitals included. The index type accepts any string and does
 * not warn of a missing entry, so look names up through functionHelp. Positions in nodeArguments
 * count from 0 and follow the template: nFold lists only 0, because its second argument is a
 * constant, not a node. The parameters keep that order too, so a changed template means changing
 * all three. Formulas need the tex tag, since a plain template literal would drop the backslash of
 * \ldots.
 */
const BUILDER_HELP: Record<string, BuilderHelp> = {
  CountTrue: {
    template: '(n, Unit, "state")',
    description:
      'How many of n copies of a unit end in the given state. Each copy draws the unit and every ancestor read only by the unit afresh, while an ancestor that other nodes read is shared by all copies: a common cause must be read by another node too, or each copy has its own. Choose it for a fleet, a portfolio or a batch of like items, in place of one node for each. Counts of the unit’s other states are of the same copies, so that together they make n; counts of another unit node are of copies of their own.',
  },
  AggregateCount: {
    template: '("Exposure", "houses", Unit, "state")',
    description: `How many items of a data table end in the given state. Each row of the table is a kind of item with the number of items in the named column, and the unit node is drawn for each item, with every ancestor that only it reads. Ancestors that other nodes read are shared and make the items fail together. ${SAME_ITEMS}`,
  },
  AggregateLoss: {
    template: '("Exposure", "houses", Unit, "state", Payout)',
    description: `The total loss over the items of a data table: the unit node is drawn for each item, and every item in the given state adds a payout, drawn from the payout node. Ancestors that other nodes read are shared by all items: they make the losses come together, which is what drives the tail. ${SAME_ITEMS}`,
  },
  CompoundSum: {
    template: '(Severity, Frequency)',
    // The second one is a real parent; the rules of expressions count only the first as read in whole.
    nodeArguments: [0, 1],
    description: `The total of a random number of events, each with a random size: yearly claims, losses or downtime. Choose the severity (one event) and the frequency (how many events); the frequency becomes a real parent, so observing the total tells you about how many events there were. ${SHARED_DRAWS} Marginal function, one-way (no back-propagation).`,
    formula: tex`$S = X_1 + \ldots + X_N$ [each $X_i$ an independent draw from Severity, $N$ from Frequency]`,
    parameters: [
      'The node for the size of ONE event. It is drawn afresh for every event, so it must not itself be a total.',
      'The node for how many events there are: a whole number, 0 included. Observing the total also tells about it.',
    ],
  },
  nFold: {
    template: '(Severity, n)',
    nodeArguments: [0],
    description: `The total of a fixed number of independent events, each with a random size: the count is a constant (for a random count use CompoundSum, where the frequency becomes a real parent). ${SHARED_DRAWS} Marginal function, one-way (no back-propagation).`,
    formula: tex`$S = X_1 + \ldots + X_n$ for a fixed $n$ [each $X_i$ an independent draw from Severity]`,
    parameters: [
      'The node for the size of ONE event. It is drawn afresh for every event.',
      'A constant, and an arithmetic one is fine (52*5). A count that varies is CompoundSum.',
    ],
  },
  pointAvailability: {
    template: '(Time-to-failure, Time-to-repair, Time)',
    nodeArguments: [0, 1, 2],
    description:
      'The probability that a repairable item is up at a given time, simulated from a time-to-failure and a time-to-repair node, so that any life distribution can be used. It starts as new and alternates between running and repair; for the exponential case the closed form is availabilityExpT, and steady-state availability (means only) is availability.',
    parameters: [
      'The node for how long the item runs before it fails, in any time unit.',
      'The node for how long a repair takes, in the same unit.',
      'The node for the time at which the item should be up, counted from new, in the same unit.',
    ],
  },
  Arithmetic: {
    description:
      'A formula over the parents: the value follows from theirs, with constants, operators and mathematical functions. It adds no uncertainty of its own; for a noisy relation use a distribution whose mean is the formula.',
    parameters: [
      'The formula. Parent node ids, constants, operators and math functions — uncertainty comes from the parents, not from here.',
    ],
  },
  Comparative: {
    description:
      'Chooses a state by conditions on the parents: the first rule that holds gives the state, and otherwise the last one applies. Choose it where the state follows from the parents for certain.',
  },
  MultinomialLogit: {
    description:
      'Chances of the states from linear predictors, one for each state but the first, which is the reference. Each predictor is the log-odds of its state against the reference, so the states need no order.',
  },
  Probit: {
    description:
      'Chances of ordered states from one score: the score plus normal noise is cut into the states. One linear predictor, one scale (1 unless the spread itself varies) and K−1 cutpoints on a latent normal.',
  },
};
