import { EventBus } from '../eventBus';
import type { InterfaceSwitch } from '../state/userState';
import { Container } from './container';
import { fetchAhead, insertPage, type ContainerFiles } from './containerFiles';
import { buildContainerErrorCode, containerSlug, failureText } from './containerNames';

export { buildContainerErrorCode, containerSlug };

type ContainerClass = (new (host: HTMLElement) => Container) & { readonly containerId?: string };
/** Owns a page and a style, but no object of its own: the loading screen. */
type StaticPageClass = (abstract new (...args: never) => object) & { readonly containerId?: string };

export interface ContainerEntry {
  container: ContainerClass | StaticPageClass;
  name?: string;
  children?: readonly ContainerEntry[];
  /** Not even loaded while the user has it off. */
  interfaceSwitch?: InterfaceSwitch;
}

interface LoaderProgress {
  name: string;
  progress: number;
}

export interface LoaderErrorStatus extends LoaderProgress {
  name: 'Error';
  state: 'Error';
  container: string;
  code: string;
  title: string;
  message: string;
  detail: string;
}

export type LoaderStatus = 'Start' | LoaderProgress | LoaderErrorStatus;

declare module '../eventBus' {
  interface Topics {
    'Loader:Status': LoaderStatus;
  }
}

const defaultFolder = 'component/containers';

interface HostElement extends HTMLElement {
  readonly ready: Promise<void>;
}

interface Placement extends ContainerFiles {
  tag: string;
}

function place({ name, container }: ContainerEntry, parentFolder: string): Placement {
  const entryName = name || container.containerId || container.name;
  const slug = containerSlug(entryName);
  const folder = `${parentFolder}/${slug}`;
  return { name: entryName, tag: `${slug}-container`, folder, page: `${folder}/${slug}.html`, style: `${folder}/${slug}.css` };
}

function isContainerClass(type: ContainerEntry['container']): type is ContainerClass {
  return type.prototype instanceof Container;
}

async function startComponent(host: HTMLElement, type: ContainerClass, name: string): Promise<void> {
  const component = new type(host);
  try {
    await component.onInit();
    await component.afterInit();
  } catch (failure) {
    throw new Error(`Failed to initialise ${name}: ${failureText(failure) || 'Unknown error'}`, { cause: failure });
  }
}

async function appendMissing(host: HTMLElement, tag: string): Promise<void> {
  await customElements.whenDefined(tag);
  if (host.querySelector(tag)) return;
  const child = document.createElement(tag) as HostElement;
  host.append(child);
  await child.ready;
}

function hostElementType(entry: ContainerEntry, placement: Placement): CustomElementConstructor {
  const childTags = (entry.children ?? []).map((child) => place(child, placement.folder).tag);

  return class extends HTMLElement implements HostElement {
    ready!: Promise<void>;

    connectedCallback(): void {
      this.ready ??= this._loadContent();
    }

    async _loadContent(): Promise<void> {
      const visibility = this.style.visibility;
      this.style.visibility = 'hidden';
      await insertPage(this, placement);
      if (isContainerClass(entry.container)) await startComponent(this, entry.container, placement.name);
      for (const tag of childTags) await appendMissing(this, tag);
      if (this.style.visibility === 'hidden') this.style.visibility = visibility;
    }
  };
}

async function define(entry: ContainerEntry, parentFolder: string): Promise<Placement> {
  const placement = place(entry, parentFolder);
  for (const child of entry.children ?? []) await define(child, placement.folder);
  // A group may be loaded twice; what stands in the page already must not be built again.
  if (!customElements.get(placement.tag)) customElements.define(placement.tag, hostElementType(entry, placement));
  await customElements.whenDefined(placement.tag);
  return placement;
}

export function buildLoaderErrorStatus(name: string, progress: number, failure: unknown): LoaderErrorStatus {
  return {
    name: 'Error',
    state: 'Error',
    container: name,
    progress,
    code: buildContainerErrorCode(name, failure),
    title: 'Maintenance Work',
    message: 'We are carrying out maintenance to restore your workspace. Please try again shortly.',
    detail: failureText(failure) || 'Unknown container failure',
  };
}

/** Loads one entry without a word to the loading screen. Rejects when it fails. */
export async function loadContainer(entry: ContainerEntry, baseFolder = defaultFolder): Promise<void> {
  const { tag } = await define(entry, baseFolder);
  let host = document.querySelector<HostElement>(tag);
  if (!host) {
    host = document.createElement(tag) as HostElement;
    document.body.append(host);
  }
  await host.ready;
}

/**
 * Asks for the files of all these containers at once, so that loading them one
 * after another doesn't wait for each. Also useful long before they are needed.
 */
export function preloadContainers(entries: readonly ContainerEntry[], baseFolder = defaultFolder): void {
  for (const entry of entries) {
    const placement = place(entry, baseFolder);
    if (!customElements.get(placement.tag)) fetchAhead(placement);
    preloadContainers(entry.children ?? [], placement.folder);
  }
}

/** Loads the entries one after another; false at the first failure, which the loading screen is told of. */
export async function loadContainers(entries: readonly ContainerEntry[], baseFolder = defaultFolder): Promise<boolean> {
  EventBus.emit('Loader:Status', 'Start');
  preloadContainers(entries, baseFolder);
  for (const [index, entry] of entries.entries()) {
    const { name } = place(entry, baseFolder);
    const progress = (index * 100) / entries.length;
    EventBus.emit('Loader:Status', { name, progress });
    try {
      await loadContainer(entry, baseFolder);
    } catch (failure) {
      console.error(`[Loader] Failed to inject ${name}`, failure);
      EventBus.emit('Loader:Status', buildLoaderErrorStatus(name, progress, failure));
      return false;
    }
  }
  EventBus.emit('Loader:Status', { name: 'Done', progress: 100 });
  return true;
}
