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

function statusText({ hasFailed, isLoading, releases }: ReleaseLibrary): string {
  if (isLoading) return 'Checking for the latest release notes…';
  if (!hasFailed) return '';
  return releases.length > 0
    ? 'Unable to refresh. Showing previously downloaded release notes.'
    : 'Release notes could not be loaded. Please try again.';
}

function bodyMarkup(release: ReleaseEntry | undefined, isLoading: boolean): Markup {
  if (release) return changelogTemplates.notes(release.details, Platform.CONTROL_KEY);
  return changelogTemplates.empty(isLoading ? 'Loading release history…' : 'No release notes are available yet.');
}

/** Whoever works by keyboard goes on from a button's neighbour when the button itself can't be used any more. */
function keepFocus(focused: Element | null): void {
  if (!focused?.matches('#changelogContainer :is(:disabled, [hidden])')) return;
  const heir = ['changelogNext', 'changelogPrev', 'closeChangelog'].map(button).find(({ disabled }) => !disabled);
  heir?.focus();
}

/** Draws one release of the library. */
export class ChangelogPage {
  private drawnBody = '';

  draw(library: ReleaseLibrary, index: number): void {
    const body = document.getElementById('changelogBody');
    if (!body) return;
    const { hasFailed, isLoading, releases } = library;
    const release = releases.at(index);
    const focused = document.activeElement;

    element('changelogTitle').textContent = release?.title || 'What’s new in Lumeto';
    element('changelogMeta').textContent = release ? metaText(release) : '';

    const status = statusText(library);
    element('changelogStatus').textContent = status;
    element('changelogNotice').hidden = status === '';
    button('changelogRetry').hidden = isLoading || !hasFailed;

    button('changelogPrev').disabled = isLoading || index === 0;
    button('changelogNext').disabled = isLoading || index >= releases.length - 1;
    const place = `${index + 1} of ${releases.length}`;
    element('changelogPageStatus').textContent = release ? `Version ${release.version} · ${place}` : 'No versions';

    this.drawBody(body, bodyMarkup(release, isLoading).text);
    keepFocus(focused);
  }

  /** Notes that were refreshed but read the same stay where the reader has scrolled them to. */
  private drawBody(body: HTMLElement, markup: string): void {
    if (markup === this.drawnBody) return;
    this.drawnBody = markup;
    body.replaceChildren(sanitiseFragment(markup));
    body.scrollTop = 0;
  }
}
