/** A container's own page and style, as addresses below the page's folder. */
export interface ContainerFiles {
  name: string;
  folder: string;
  page: string;
  style: string;
}

/** Pages asked for, but not inserted yet. */
const pagesAhead = new Map<string, Promise<string>>();

function addressOf(path: string): string {
  return new URL(path.replace(/^\//, ''), new URL('.', document.baseURI)).href;
}

async function fetchPage({ name, page }: ContainerFiles): Promise<string> {
  const reply = await fetch(addressOf(page));
  if (!reply.ok) throw new Error(`Failed to load HTML for ${name}: ${reply.status}`);
  return reply.text();
}

function styleLink(rel: 'preload' | 'stylesheet', { style }: ContainerFiles): HTMLLinkElement {
  const link = document.createElement('link');
  link.rel = rel;
  if (rel === 'preload') link.as = 'style';
  link.href = addressOf(style);
  return link;
}

/** On a slow computer the browser warns that a style wasn't used in time. It is, once its container's turn comes, and read only once. */
export function fetchAhead(files: ContainerFiles): void {
  if (pagesAhead.has(files.page)) return;
  const page = fetchPage(files);
  // Whoever inserts the page hears of the failure.
  page.catch(() => {});
  pagesAhead.set(files.page, page);
  document.head.append(styleLink('preload', files));
}

/** Puts style and markup into the host; the markup may bring further containers, which start at once. */
export async function insertPage(host: HTMLElement, files: ContainerFiles): Promise<void> {
  const ahead = pagesAhead.get(files.page);
  pagesAhead.delete(files.page);
  const markup = await (ahead ?? fetchPage(files));

  const style = styleLink('stylesheet', files);
  const styled = new Promise<void>((resolve, reject) => {
    style.onload = () => resolve();
    style.onerror = () => reject(new Error(`Failed to load CSS for ${files.name}`));
  });
  host.replaceChildren(style);
  style.insertAdjacentHTML('afterend', markup);
  await styled;
}
