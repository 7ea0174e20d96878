import { Platform } from '#core/constants';
import type { Markup } from '#core/markup';
import { sanitiseFragment } from '#core/elements/sanitise';
import type { ReleaseEntry } from '#domain/releaseNotes';
import { changelogTemplates } from './changelogTemplates';
import type { ReleaseLibrary } from './releaseLibrary';

const longDate = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' });

const element = (id: string) => document.getElementById(id)!;
const button = (id: string) => element(id) as HTMLButtonElement;

function metaText({ version, releasedAt }: ReleaseEntry): string {
  const date = new Date(`${releasedAt}T00:00:00Z`);
  // A date can have the right form and still not exist.
  return Number.isNaN(date.getTime()) ? `Version ${version}` : `Version ${version} · ${longDate.format(date)}`;
}

function statusText({ error, loading, releases }: ReleaseLibrary): string {
  if (loading) return 'Checking for the latest release notes…';
  if (!error) return '';
  return releases.length > 0
    ? 'Unable to refresh. Showing previously downloaded release notes.'
    : 'Release notes could not be loaded. Please try again.';
}

function bodyMarkup(release: ReleaseEntry | undefined, loading: boolean): Markup {
  if (release) return changelogTemplates.notes(release.details, Platform.CONTROL_KEY);
  return changelogTemplates.empty(loading ? 'Loading release history…' : 'No release notes are available yet.');
}

/** Whoever works by keyboard goes on from a button's neighbour when the button itself can't be used any more. */
function keepFocus(focused: Element | null): void {
  if (!focused?.matches('#changelogContainer :is(:disabled, [hidden])')) return;
  const heir = ['changelogNext', 'changelogPrev', 'closeChangelog'].map(button).find(({ disabled }) => !disabled);
  heir?.focus();
}

export class ChangelogPage {
  private shownBody = '';

  render(library: ReleaseLibrary, index: number): void {
    const body = document.getElementById('changelogBody');
    if (!body) return;
    const { error, loading, releases } = library;
    const release = releases.at(index);
    const focused = document.activeElement;

    element('changelogTitle').textContent = release?.title || 'What’s new in Lumeto';
    element('changelogMeta').textContent = release ? metaText(release) : '';

    const status = statusText(library);
    element('changelogStatus').textContent = status;
    element('changelogNotice').hidden = status === '';
    button('changelogRetry').hidden = loading || !error;

    button('changelogPrev').disabled = loading || index === 0;
    button('changelogNext').disabled = loading || index >= releases.length - 1;
    const place = `${index + 1} of ${releases.length}`;
    element('changelogPageStatus').textContent = release ? `Version ${release.version} · ${place}` : 'No versions';

    this.renderBody(body, bodyMarkup(release, loading).text);
    keepFocus(focused);
  }

  /** Notes that were refreshed but read the same stay where the reader has scrolled them to. */
  private renderBody(body: HTMLElement, markup: string): void {
    if (markup === this.shownBody) return;
    this.shownBody = markup;
    body.replaceChildren(sanitiseFragment(markup));
    body.scrollTop = 0;
  }
}
