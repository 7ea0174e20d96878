export const median = (values) => values.toSorted((first, second) => first - second)[Math.floor(values.length / 2)];

/**
 * Prints what was measured, a column for each result, and the aims beside it.
 * @param {string} title
 * @param {Record<string, number>[]} results
 * @param {Record<string, number | string>} aims
 */
export function printFigures(title, results, aims) {
  const names = Object.keys(results[0]);
  const write = (value) => (Number.isFinite(value) ? String(Math.round(value)) : '?').padStart(9);
  const lines = names.map((name) => {
    const aim = aims[name] ? `   at most ${aims[name]}` : '';
    return `  ${name.padEnd(20)}${results.map((result) => write(result[name])).join('')}${aim}`;
  });
  console.log(`${title}:\n${lines.join('\n')}`);
  const missing = names.filter((name) => results.some((result) => !Number.isFinite(result[name])));
  if (missing.length > 0) throw new Error(`The bench could not measure: ${missing.join(', ')}`);
}
