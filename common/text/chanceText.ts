/** "82%": a probability as one says it. What is possible is never 0%, what is not certain never 100%. */
export function chanceText(probability: number): string {
  const percent = Math.round(100 * probability);
  if (percent === 100 && probability < 1) return 'over 99%';
  return percent === 0 && probability > 0 ? 'under 1%' : `${percent}%`;
}
