const isUpper = (character: string | undefined) => character !== undefined && /[A-Z]/.test(character);
const isLower = (character: string | undefined) => character !== undefined && /[a-z]/.test(character);

/** `NotificationHistory` → `notification-history`, `HTMLView` → `html-view`, `Docs2Go` → `docs2-go`. */
export function containerSlug(name: string): string {
  const characters = [...name.trim()];
  let slug = '';
  characters.forEach((character, index) => {
    const previous = characters[index - 1];
    if (!/[A-Za-z0-9]/.test(character)) {
      if (slug && !slug.endsWith('-')) slug += '-';
      return;
    }
    const startsWord =
      isUpper(character) && (isLower(previous) || /\d/.test(previous ?? '') || (isUpper(previous) && isLower(characters[index + 1])));
    if (startsWord && slug && !slug.endsWith('-')) slug += '-';
    slug += character.toLowerCase();
  });
  return slug.replace(/-$/, '') || 'container';
}

export function failureText(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : failure;
  return message === undefined || message === null ? '' : String(message);
}

function failureKind(failure: unknown): 'HTML' | 'CSS' | 'INIT' | 'LOAD' {
  const text = failureText(failure).toLowerCase();
  if (text.includes('html')) return 'HTML';
  if (text.includes('css')) return 'CSS';
  return text.includes('initial') ? 'INIT' : 'LOAD';
}

/** The code a user reads out to support, such as `LMT-SETTINGS-INIT`. */
export function buildContainerErrorCode(name: string, failure: unknown): string {
  const part = name
    .trim()
    .replace(/([a-z])(?=[A-Z])/g, '$1-')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toUpperCase();
  return `LMT-${part || 'UNKNOWN'}-${failureKind(failure)}`;
}
