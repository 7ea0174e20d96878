const MAX_CHANGELOG_VERSION_LENGTH = 64;

/** The bare version, or empty text for anything that is none. */
export function readChangelogVersion(value: unknown): string {
  const version = String(value ?? '')
    .trim()
    .replace(/^v(?=\d)/i, '');
  return version.length <= MAX_CHANGELOG_VERSION_LENGTH && /^\d+\.\d+\.\d+(?:[-+][A-Za-z\d.-]+)?$/.test(version) ? version : '';
}

export function normaliseChangelogVersion(value: unknown): string {
  const version = readChangelogVersion(value);
  if (!version) throw new Error('Changelog version is invalid');
  return version;
}
