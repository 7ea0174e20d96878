import { toHostUrl } from '../../address.ts';
import type { PlatformFrame } from '../../types.ts';
import { handleEvent, type EventHandlers } from '../browser/protocol.ts';

interface FrameRecord {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
}

interface FrameEvents {
  'Page.frameAttached': { frameId: string; parentFrameId: string };
  'Page.frameNavigated': { frame: FrameRecord };
  'Page.navigatedWithinDocument': { frameId: string; url: string };
  'Page.frameDetached': { frameId: string };
  'Runtime.executionContextCreated': { context: { id: number; auxData: { frameId: string; isDefault: boolean } } };
  'Runtime.executionContextDestroyed': { executionContextId: number };
  'Runtime.executionContextsCleared': object;
}

export class Frame implements PlatformFrame {
  detached = false;

  constructor(
    readonly id: string,
    readonly parent: Frame | null,
    public url = '',
  ) {}

  isDestroyed(): boolean {
    return this.detached;
  }
}

/** The frames of one page and the scripts' contexts inside them, as the browser reports them. */
export class FrameTree {
  private readonly frames = new Map<string, Frame>();
  private readonly contexts = new Map<number, Frame>();
  private mainContext: number | null = null;

  private readonly handlers: EventHandlers<FrameEvents> = {
    'Page.frameAttached': ({ frameId, parentFrameId }) => void this.find(frameId, parentFrameId),
    'Page.frameNavigated': ({ frame }) => this.show(frame),
    'Page.navigatedWithinDocument': ({ frameId, url }) => this.show({ id: frameId, url }),
    'Page.frameDetached': ({ frameId }) => this.detach(frameId),
    'Runtime.executionContextCreated': ({ context }) => this.addContext(context.id, context.auxData),
    'Runtime.executionContextDestroyed': ({ executionContextId }) => this.removeContext(executionContextId),
    'Runtime.executionContextsCleared': () => this.clearContexts(),
  };

  constructor(readonly main: Frame) {
    this.frames.set(main.id, main);
  }

  readonly receive = handleEvent(this.handlers);

  get(id: string): Frame | undefined {
    return this.frames.get(id);
  }

  frameOfContext(contextId: number): Frame | undefined {
    return this.contexts.get(contextId);
  }

  /** Where the main frame's own scripts run; null between two documents. */
  get mainContextId(): number | null {
    return this.mainContext;
  }

  destroy(): void {
    for (const frame of this.frames.values()) frame.detached = true;
    this.clearContexts();
  }

  private find(id: string, parentId = ''): Frame {
    const known = this.frames.get(id);
    if (known) return known;
    const frame = new Frame(id, this.frames.get(parentId) ?? this.main);
    this.frames.set(id, frame);
    return frame;
  }

  private show({ id, parentId, url, urlFragment = '' }: FrameRecord): void {
    this.find(id, parentId).url = toHostUrl(url + urlFragment);
  }

  private detach(id: string): void {
    const frame = this.frames.get(id);
    if (!frame || frame === this.main) return;
    this.frames.delete(id);
    frame.detached = true;
  }

  private addContext(id: number, { frameId, isDefault }: { frameId: string; isDefault: boolean }): void {
    if (!isDefault) return;
    const frame = this.find(frameId);
    this.contexts.set(id, frame);
    if (frame === this.main) this.mainContext = id;
  }

  private removeContext(id: number): void {
    this.contexts.delete(id);
    if (this.mainContext === id) this.mainContext = null;
  }

  private clearContexts(): void {
    this.contexts.clear();
    this.mainContext = null;
  }
}
