/*
 * Dates in the forms in which people and programs write them.
 */

/** What "01/02/2024" is: 1 February, or January 2. */
export type DateOrder = 'dayFirst' | 'monthFirst';

/** In English and German; the first letters are enough. */
const MONTHS = [
  ...['january januar', 'february februar', 'march märz maerz mrz', 'april', 'may mai', 'june juni'],
  ...['july juli', 'august', 'september', 'october oktober', 'november', 'december dezember'],
].map((names) => names.split(' '));

/** Year, month, day, quarter, week and the month's name; "a" and "b" are day and month in either order. */
const FORMATS = [
  /^(?<y>\d{4})[-/.](?<m>\d\d?)(?:[-/.](?<d>\d\d?))?$/,
  /^(?<a>\d\d?)(?<between>[-/])(?<b>\d\d?)\k<between>(?<y>\d{4}|\d\d)$/,
  /^(?<d>\d\d?)\.(?<m>\d\d?)\.(?<y>\d{4}|\d\d)$/,
  /^(?<y>\d{4})(?<m>\d\d)(?<d>\d\d)?$/,
  /^(?<y>\d{4})[- ]?[mM](?<m>\d\d?)$/,
  /^(?<m>\d\d?)[-/.](?<y>\d{4})$/,
  /^(?<y>\d{4})[-/ ]*[qQ](?<q>[1-4])$/,
  /^(?:[qQ](?<q>[1-4])|(?<quarter>[1-4])\.? ?(?:[qQ]|Quarter|Quartal))[-/ ]*(?<y>\d{4})$/,
  /^(?<y>\d{4})-?[wW](?<w>\d\d?)$/,
  /^(?:(?<d>\d\d?)(?:\.|st|nd|rd|th)?[- ]*)?(?<name>\p{L}{3,})\.?[-, ]*(?<y>\d{4}|\d\d)$/u,
  /^(?<name>\p{L}{3,})\.? (?<d>\d\d?)(?:st|nd|rd|th)?,? (?<y>\d{4})$/u,
  /^(?<y>\d{4})[- ](?<name>\p{L}{3,})(?:[- ](?<d>\d\d?))?$/u,
];

const TIME_OF_DAY =
  /[T ]+(\d\d?):(\d\d)(?::(\d\d)(?:[.,]\d+)?)?\s*([ap]m)?\s*(?:Z|UTC|([-+])(\d\d):?(\d\d))?$/i;
const WEEKDAY =
  /^(?:(?:mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?|sun)(?:day)?|mo|di|mi|do|fr|sa|so)[.,]? +/i;

/** Reads dates as milliseconds in UTC, so that every day has 24 hours; NaN for any other text. */
export function dateReader(order: DateOrder): (text: string) => number {
  let usual = FORMATS[0];
  return (text) => {
    const time = TIME_OF_DAY.exec(text);
    const day = (time ? text.slice(0, time.index) : text).trim();
    let parts = usual.exec(day)?.groups;
    for (const format of parts ? [] : FORMATS) {
      parts = format.exec(day.replace(WEEKDAY, ''))?.groups;
      if (!parts) continue;
      usual = format;
      break;
    }
    return parts ? dayOf(parts, order) + (time ? timeOfDay(time) : 0) : Number.NaN;
  };
}

function dayOf({ y, m, d, q, quarter, w, name, a, b }: Record<string, string>, order: DateOrder): number {
  const year = y.length > 2 ? Number(y) : Number(y) + (Number(y) < 70 ? 2000 : 1900);
  if (w) return weekStart(year, Number(w));
  const [day, month] = order === 'dayFirst' ? [a, b] : [b, a];
  const places = name ? monthNamed(name) : q || quarter ? Number(q || quarter) * 3 - 2 : Number(m ?? month);
  return utcDay(year, places, Number(d ?? day ?? 1));
}

function monthNamed(name: string): number {
  const start = name.toLowerCase();
  return MONTHS.findIndex((names) => names.some((each) => each.startsWith(start))) + 1 || Number.NaN;
}

/** NaN for a day that does not exist. */
function utcDay(year: number, month: number, day: number): number {
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? date.getTime() : Number.NaN;
}

const DAY = 86_400_000;

/** The Monday; the first week is the one with 4 January. */
function weekStart(year: number, week: number): number {
  const first = utcDay(year, 1, 4);
  const monday = first - ((new Date(first).getUTCDay() + 6) % 7) * DAY;
  return week >= 1 && week <= 53 ? monday + (week - 1) * 7 * DAY : Number.NaN;
}

function timeOfDay([, hours, minutes, seconds = '0', half, sign, zoneHours, zoneMinutes]: RegExpExecArray) {
  const clock = half ? (Number(hours) % 12) + (half.toLowerCase() === 'pm' ? 12 : 0) : Number(hours);
  if (clock > 23 || Number(minutes) > 59 || Number(seconds) > 59) return Number.NaN;
  const zone = sign ? Number(`${sign}1`) * (Number(zoneHours) * 60 + Number(zoneMinutes)) : 0;
  return ((clock * 60 + Number(minutes) - zone) * 60 + Number(seconds)) * 1000;
}
