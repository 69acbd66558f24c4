/*
 * Gathers the names that the expression language claims, and those of the calls that define whole
 * nodes, once when the module loads. Both lists begin with the laws of OFFERED_LAWS and add names
 * split out of a text, so a new law reaches both, while a name added to one text does not reach
 * the other. The first list is a Set, where a name given twice counts once and lookups match
 * letter case exactly; the second is an array that keeps its order.
 */
import { OFFERED_LAWS } from '../laws/lawTable';

/**
 * The names that the expression language itself uses. No network, node or constant may take one. Letter case
 * counts: "Normal" is taken, "normal" is free.
 */
export const RESERVED_NAMES: ReadonlySet<string> = new Set([
  ...OFFERED_LAWS,
  ...words(`
  e pi Comparative Indicator LIST MultinomialLogit UDivide UMinus UPlus phi probit DecisionUniform
  testPositiveRate testPPV testNPV roganGladen testLRPos testLRNeg serialSens serialSpec parallelSens
  parallelSpec poolPositiveRate testedPrev riskRatio riskDifference oddsRatio relativeRiskReduction
  numberNeededToTreat PV FV discountFactor annuity annuityDue pmt perpetuity npv IRR XIRR gPerpetuity
  gAnnuity fvAnnuity fvAnnuityDue MIRR bondPrice macaulayDuration modifiedDuration convexity dv01 pv01 bpv
  YTM layer retention stopLoss effectiveRate nominalRate discountContinuous bsCall bsPut bsCallDelta
  bsPutDelta bsGamma bsVega bsCallTheta bsPutTheta bsCallRho bsPutRho binomialCall binomialPut
  binomialCallAmerican binomialPutAmerican black76Call black76Put forwardPrice impliedVolCall
  impliedVolPut bsCallDiv bsPutDiv logit expit zScore cp cpk pp ppk cpu cpl cpm yieldNormal ppmDefective
  dpmo zBench sigmaLevel availability unavailability availabilityExpT pointAvailability TimeSeries
  SeriesForecast SeriesState SeriesChangeTime ARForecast MultivariateNormal MvnMean MvnSd MvnCorrelation
  MvnPredict FactorModel NormalMixture mttf mtbf reliabilityExp reliabilityWeibull hazardWeibull
  mttfWeibull bLife db dbAmplitude abs acos acosh arg asin asinh atan atan2 and andgate atanh avg binom
  ceil cmod complex conj cos cosec cosh csp compound cot exp false floor i if im intcont
  internal_int_contDiscretePoint lg ln log max mfromn min mixminmax mod nand noisyand noisyor nor not or
  orgate pand polar pow rand re wsp pfd_or pfd_and complement voting product rint round sec signum sin
  sinh sqrt str sum tan tanh true val vsum wmax wmean wmin xnor xor logisticGrowth gompertz richards
  vonBertalanffy exponentialGrowth bass bassRate bassPeakTime hillSaturation expSaturation adstock
  elasticity clv clvFinite softmaxShare nps pstate pTrue pFalse pgt plt pbetween cobbDouglas ces crra cara
  hyperbolicDiscount prospectValue probWeight gini theil atkinson fisherRealRate realValue mean median
  mode sd variance percentile valueAtRisk condValueAtRisk
  `),
]);

/** The calls that define a whole node: laws, and the wrappers of formulas. */
export const DISTRIBUTION_NAMES: readonly string[] = [
  ...OFFERED_LAWS,
  ...words('Arithmetic Comparative MultinomialLogit Probit'),
];

/**
 * The trim is needed because the long text above starts and ends with a line break; without it the
 * split would add an empty name at either end. This must stay a function declaration: the
 * constants above call it while the module loads, before a const here would be set.
 */
function words(text: string) {
  return text.trim().split(/\s+/);
}
