type Time = number | string | Date | undefined;

const DATE = { day: 'numeric', month: 'short', year: 'numeric' } as const;
const CLOCK = { hour: '2-digit', minute: '2-digit' } as const;

/** "1 Jan 2027" in the user's time zone; "" for what is no date. */
export const dateText = (time: Time) => written(time, DATE);

/** "19:27" */
export const clockText = (time: Time) => written(time, CLOCK);

/** "1 Jan 2027, 19:27" */
export const dateTimeText = (time: Time) => written(time, { ...DATE, ...CLOCK });

function written(time: Time, format: Intl.DateTimeFormatOptions) {
  // A day without a time is that day everywhere.
  const isDay = typeof time === 'string' && /^\d{4}-\d\d-\d\d$/.test(time);
  const date = new Date(isDay ? `${time}T00:00` : (time ?? Number.NaN));
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString('en-GB', format);
}
