const owners = new Map<string, string>();

/** The area of the screen that is calling, as its folder is called. */
function callingArea(): string {
  return /component\/containers\/([\w-]+)/.exec(new Error().stack ?? '')?.[1] ?? 'ui';
}

/** The last handler of a selector holds, so an area that takes another's goes unnoticed until somebody clicks. */
export function warnOfTakenClicks(selector: string): void {
  const area = callingArea();
  const owner = owners.get(selector) ?? area;
  owners.set(selector, area);
  if (owner !== area)
    console.warn(`Clicks on "${selector}" went to ${owner} and now go to ${area} only: give one of them a selector of its own.`);
}
