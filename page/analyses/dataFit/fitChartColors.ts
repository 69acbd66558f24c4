export const FIT_COLOR = '#2F6FE0';
export const BAND_COLOR = 'rgba(47, 111, 224, 0.16)';
/** The curve of fleets that the network makes. */
export const FITTED_COLOR = '#C2410C';
