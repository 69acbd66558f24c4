const DAY = 86_400_000;
const MINUTE = 60_000;

type Unit = 'month' | 'day' | 'minute' | 'number';

/** The even steps on which times lie. */
export interface TimeRaster {
  unit: Unit;
  /** From one time to the next, in units. */
  step: number;
  /** The place of each time, in units and in order. */
  places: number[];
  /** The share of the steps that are there. */
  fullness: number;
  /** Only from Monday to Friday. */
  isWorkdays: boolean;
}

const PLACES: Record<Exclude<Unit, 'number'>, (moment: number) => number> = {
  month(moment) {
    const date = new Date(moment);
    return date.getUTCFullYear() * 12 + date.getUTCMonth();
  },
  day: (moment) => Math.floor(moment / DAY),
  minute: (moment) => Math.floor(moment / MINUTE),
};

/** Nothing where the times follow each other unevenly; those that are no number do not count. */
export function timeRaster(times: readonly number[], areDates: boolean): TimeRaster | undefined {
  const moments = [...new Set(times.filter(Number.isFinite))].sort((a, b) => a - b);
  if (moments.length < 3) return undefined;
  if (!areDates) return rasterOf('number', moments);
  const meanGap = (moments.at(-1)! - moments[0]) / (moments.length - 1);
  const units: Exclude<Unit, 'number'>[] = meanGap > 27 * DAY ? ['month', 'day'] : ['day', 'minute'];
  for (const unit of units) {
    const raster = rasterOf(unit, moments.map(PLACES[unit]));
    if (raster) return raster;
  }
  return undefined;
}

function rasterOf(unit: Unit, places: number[]): TimeRaster | undefined {
  const gaps = places.slice(1).map((place, i) => place - places[i]);
  const isWorkdays = unit === 'day' && areWorkdays(places);
  const step = gaps.reduce((least, gap) => Math.min(least, gap), Number.POSITIVE_INFINITY);
  if (!(step > 0)) return undefined;
  const steps = gaps.map((gap) => gap / step);
  // Years with months are often written with three digits.
  const isEven = steps.every((each) => Math.abs(each - Math.round(each)) < 0.05);
  const regular = steps.filter((each) => each < 1.5).length;
  if (!isEven || regular * 2 < steps.length) return undefined;
  const span = (places.at(-1)! - places[0]) / step;
  return { unit, step, places, fullness: steps.length / span, isWorkdays };
}

/** The first of January 1970 was a Thursday. */
function areWorkdays(days: number[]) {
  return days.length > 9 && days.every((day) => (day + 3) % 7 < 5) && days.some((day) => (day + 3) % 7 === 4);
}

/** The usual length of a season: a year for months, a week for days, a day for hours. */
export function seasonOf({ unit, step, places, isWorkdays }: TimeRaster): number | undefined {
  const season = () => {
    if (unit === 'month') return 12 / step;
    if (unit === 'minute') return 1440 / step;
    if (unit === 'day') return step === 1 ? (isWorkdays ? 5 : 7) : Math.floor(365 / step);
    // Years with fractions.
    const areYears = places[0] >= 1000 && places.at(-1)! < 3000 && step < 0.6;
    return areYears ? Math.round(1 / step) : 0;
  };
  const length = season();
  return Number.isInteger(length) && length > 1 ? length : undefined;
}
