/** A release, and which repair of it: several may be shipped under one version. */
interface ReleaseIdentity {
  /**
   * In full, with the leading `v` and any `-hf.` suffix.
   */
  tag: string;
  version: string;
  /**
   * From 0 to 9, where 0 is the release as first shipped.
   */
  revision: number;
  /** The version, a dot and the revision. */
  buildVersion: string;
}

/** What a feed says of a release, as it came. */
export interface OfferedRelease {
  /**
   * Unchecked until `readOfferedRelease` has read it, hence `unknown`.
   */
  version: unknown;
  hotpatchRevision?: unknown;
  releaseTag?: unknown;
}

/** What decides whether a release is an update. */
export interface UpdateRules<Release extends OfferedRelease> {
  readonly installedVersion: string;
  isUpdateAvailable(release: Release): Promise<boolean>;
  isUpdateSupported(release: Release): boolean;
  isWithinRollout(release: Release): Promise<boolean>;
}

/**
 * No leading zeros: `10` matches, `010` doesn't. The group captures nothing, so the version stays
 * the first capture in the patterns below.
 */
const NUMBER = '(?:0|[1-9]\\d*)';
const VERSION = `${NUMBER}\\.${NUMBER}\\.${NUMBER}`;
const STABLE_VERSION = new RegExp(`^v?(${VERSION})$`);
/**
 * Gives the version and, if there is one, the digit: `v1.2.3-hf.4` yields `1.2.3` and `4`. The `v`
 * is required here, though not in a plain version.
 */
const RELEASE_TAG = new RegExp(`^v(${VERSION})(?:-hf\\.([1-9]))?$`);

/**
 * Drops a leading `v`, so that versions can be compared as strings. Anything but three plain
 * numbers throws, pre-releases included.
 */
export function normaliseReleaseVersion(value: unknown): string {
  const [, version] = (typeof value === 'string' && STABLE_VERSION.exec(value)) || [];
  if (!version) throw new Error('A stable Lumeto release version is required.');
  return version;
}

/**
 * A missing value counts as 0, but null throws, and so does a digit given as a string.
 */
function readHotpatchRevision(value: unknown = 0): number {
  if (!Number.isInteger(value) || Number(value) < 0 || Number(value) > 9)
    throw new Error('The hotpatch revision must be an integer from 0 to 9.');
  return Number(value);
}

export function getReleaseIdentity(tag: unknown, packageVersion: unknown): ReleaseIdentity {
  const version = normaliseReleaseVersion(packageVersion);
  const [text, tagVersion, digit = '0'] = (typeof tag === 'string' && RELEASE_TAG.exec(tag)) || [];
  if (!text || tagVersion !== version) throw new Error(`Use v${version} or v${version}-hf.1 through -hf.9.`);
  return { tag: text, version, revision: Number(digit), buildVersion: `${version}.${digit}` };
}

/** Lets a higher revision of the installed version count as an update too. */
export function enableHotpatchUpdates<Release extends OfferedRelease>(rules: UpdateRules<Release>, installedRevision: unknown): void {
  // Both are read at once, so a wrong configuration throws here and not at the first check.
  const revision = readHotpatchRevision(installedRevision);
  const version = normaliseReleaseVersion(rules.installedVersion);
  // Taken before the method is replaced; looked up later, it would be the wrapper calling itself.
  const isNewVersionAvailable = rules.isUpdateAvailable.bind(rules);
  rules.isUpdateAvailable = async (release) => {
    const offered = readOfferedRelease(release);
    if (offered.version !== version) return isNewVersionAvailable(release);
    // The rules' own answer isn't asked here, so support and roll-out have to be checked for a
    // revision separately.
    return offered.revision > revision && rules.isUpdateSupported(release) && rules.isWithinRollout(release);
  };
}

/**
 * Throws where the parts of an offer contradict each other. Version 1.2.3 with revision 4 needs
 * the tag `v1.2.3-hf.4`.
 */
export function readOfferedRelease({
  version,
  hotpatchRevision,
  releaseTag,
}: OfferedRelease): Pick<ReleaseIdentity, 'version' | 'revision'> {
  const offered = { version: normaliseReleaseVersion(version), revision: readHotpatchRevision(hotpatchRevision) };
  // A tag may be left out only at revision 0; if one is given even so, it must fit.
  const isTagged = offered.revision > 0 || Boolean(releaseTag);
  if (isTagged && getReleaseIdentity(releaseTag, offered.version).revision !== offered.revision)
    throw new Error('The release tag and hotpatch revision do not match.');
  return offered;
}
