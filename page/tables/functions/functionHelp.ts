/** The arguments shown after a function's name, by its key in the engine's catalogue. */
export const ARGUMENT_TEMPLATES: Readonly<Record<string, string>> = {
  CountTrue: '(n, Unit, "state")',
  AggregateCount: '("Exposure", "houses", Unit, "state")',
  AggregateLoss: '("Exposure", "houses", Unit, "state", Payout)',
  CompoundSum: '(Severity, Frequency)',
  nFold: '(Severity, n)',
  pointAvailability: '(Time-to-failure, Time-to-repair, Time)',
};
