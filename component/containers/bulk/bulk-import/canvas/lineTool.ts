import {
  getConnectionPairs,
  getConnectionSources,
  getConnectionTargets,
  isConnectionAllowed,
  removeConnection,
  setConnection,
  type ConnectionPair,
} from '../session/connections';
import { forgetUnfitChoices } from '../session/conditions';
import { getConditionEntryId, getLabelBlock } from '../session/items';
import { getInitialLabelValue, setLabelBlockValues } from '../session/labels';
import type { ImportWorkspace } from '../workspace';
import type { LineLayer } from './lineLayer';

const dragThreshold = 4;

/** Draws and removes lines: by dragging and clicking, and with Enter, which takes a line up and puts it down. */
export class LineTool {
  #source = '';
  /** The click that ends a drag means nothing by itself. */
  #endedDrag = false;

  constructor(
    private readonly workspace: ImportWorkspace,
    private readonly lines: LineLayer,
  ) {}

  attach(mapper: HTMLElement): void {
    mapper.addEventListener('pointerdown', (event) => this.#startDrag(event));
    mapper.addEventListener('pointerover', ({ target }) => this.#mark(nodeOf(target)));
    mapper.addEventListener('pointerout', () => this.#mark(null));
    mapper.addEventListener('click', (event) => this.#click(event));
    mapper.addEventListener('keydown', (event) => {
      const node = nodeOf(event.target);
      if (node && (event.key === 'Delete' || event.key === 'Backspace')) this.#disconnect(this.#lineAt(node));
    });
  }

  /** Nothing is in hand any more: the boxes are about to be drawn anew. */
  reset(): void {
    this.#source = '';
    Object.assign(this.lines.changing, { doomed: null, draft: null });
  }

  connect(source: string, target: string): void {
    const { session } = this.workspace;
    if (!isConnectionAllowed(session, source, target)) {
      this.drop();
      return this.workspace.say('This IF connection is not available here.', true);
    }
    const hasChanged = this.workspace.change({ undone: 'Mapping connection undone.', redone: 'Mapping connected.' }, () => {
      const label = getLabelBlock(session, source);
      if (!setConnection(session, source, target)) return;
      if (label) setLabelBlockValues(label, [getInitialLabelValue(session, target)]);
      const block = session.conditionBlocks.find((each) => getConditionEntryId(each) === target);
      if (block) forgetUnfitChoices(session, block);
    });
    this.workspace.say(hasChanged ? `${this.#count()} connected.` : 'Mapping already connected.');
  }

  #disconnect(pair: ConnectionPair | null): void {
    if (!pair) return;
    const { session } = this.workspace;
    this.workspace.change({ undone: 'Mapping disconnection undone.', redone: 'Mapping disconnected.' }, () =>
      removeConnection(session, pair.source, pair.target),
    );
    const isLast = getConnectionPairs(session).length === 0;
    this.workspace.say(isLast ? 'Local mapping disconnected.' : `Local mapping disconnected. ${this.#count()} connected.`);
  }

  #count(): string {
    const { length } = getConnectionPairs(this.workspace.session);
    return length === 1 ? '1 local mapping' : `${length} local mappings`;
  }

  #startDrag(event: PointerEvent): void {
    const node = nodeOf(event.target);
    const source = node?.dataset.bulkImportSourceNode;
    if (!node || !source || event.button !== 0 || this.workspace.session.step !== 'headers') return;
    event.preventDefault();
    const { pointerId, clientX, clientY } = event;
    let isDragged = false;
    // With Escape, while the pointer is still down.
    const isLeft = () => isDragged && !this.lines.changing.draft;
    let pointer = event;
    const listening = new AbortController();
    // In a small window, where a line ends is out of sight when it begins.
    const scroll = () => {
      if (listening.signal.aborted) return;
      if (isDragged && !isLeft() && scrollTowards(pointer)) this.lines.schedule();
      requestAnimationFrame(scroll);
    };
    scroll();
    const end = () => {
      listening.abort();
      node.closest('[data-bulk-import-source], .bulkImportLabelBlock')?.classList.remove('isDragging');
    };
    const options = { signal: listening.signal };
    const isOther = (move: PointerEvent) => move.pointerId !== pointerId;
    window.addEventListener(
      'pointermove',
      (move) => {
        if (isOther(move) || isLeft()) return;
        pointer = move;
        isDragged ||= Math.hypot(move.clientX - clientX, move.clientY - clientY) > dragThreshold;
        if (!isDragged) return;
        node.closest('[data-bulk-import-source], .bulkImportLabelBlock')?.classList.add('isDragging');
        Object.assign(this.lines.changing, { doomed: null, draft: { source, point: { x: move.clientX, y: move.clientY } } });
        this.lines.schedule();
      },
      options,
    );
    window.addEventListener('pointercancel', (cancel) => !isOther(cancel) && (end(), this.drop()), options);
    window.addEventListener(
      'pointerup',
      (up) => {
        if (isOther(up)) return;
        end();
        if (!isDragged) return;
        // It comes right after this event, if at all.
        this.#endedDrag = true;
        setTimeout(() => (this.#endedDrag = false));
        const target = isLeft() ? '' : targetAt(up);
        if (target) this.connect(source, target);
        else this.drop();
      },
      options,
    );
  }

  #click(event: MouseEvent): void {
    const node = nodeOf(event.target);
    if (!node || this.#endedDrag || this.workspace.session.step !== 'headers') return;
    const isByKeyboard = event.detail === 0;
    if (!isByKeyboard) return this.#disconnect(this.#lineAt(node));
    const { bulkImportSourceNode: source, bulkImportTargetNode: target } = node.dataset;
    if (source) return this.#takeUp(source, node);
    const taken = this.#source;
    if (!taken || !target) return;
    this.connect(taken, target);
    focusNode('source', taken);
  }

  #takeUp(source: string, node: HTMLElement): void {
    const { left, top, width, height } = node.getBoundingClientRect();
    this.#source = source;
    this.lines.changing.draft = { source, point: { x: left + width + 24, y: top + height / 2 } };
    this.lines.render();
    // Over dozens of buttons, the way to the attributes and back would be long.
    focusNode('target', 'merchant');
    this.workspace.say('Line taken up. Press Enter on an attribute to connect it, or Escape to leave it.');
  }

  /** Leaves a line that was taken up; false when there is none. */
  drop(): boolean {
    const isInHand = this.lines.changing.draft !== null;
    if (this.#source) focusNode('source', this.#source);
    this.reset();
    this.lines.render();
    return isInHand;
  }

  /** Shows which line a click would remove. */
  #mark(node: HTMLElement | null): void {
    if (this.lines.changing.draft) return;
    const doomed = node && this.#lineAt(node);
    if (doomed === this.lines.changing.doomed) return;
    this.lines.changing.doomed = doomed;
    this.lines.schedule();
  }

  #lineAt({ dataset }: HTMLElement): ConnectionPair | null {
    const { session } = this.workspace;
    const source = dataset.bulkImportSourceNode ?? getConnectionSources(session, dataset.bulkImportTargetNode ?? '')[0];
    const target = dataset.bulkImportTargetNode ?? getConnectionTargets(session, source)[0];
    return source && target ? { source, target } : null;
  }
}

function nodeOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('.bulkImportNode') : null;
}

function focusNode(end: 'source' | 'target', id: string): void {
  document.querySelector<HTMLElement>(`[data-bulk-import-${end}-node="${CSS.escape(id)}"]`)?.focus();
}

const scrollEdge = 36;

/** Moves the map on while the pointer rests at one of its edges. */
function scrollTowards({ clientX, clientY }: PointerEvent): boolean {
  const mapper = document.getElementById('bulkImportMapper')!;
  const { left, right, top, bottom } = mapper.getBoundingClientRect();
  const step = (low: number, at: number, high: number) => (at < low + scrollEdge ? -12 : at > high - scrollEdge ? 12 : 0);
  const [x, y] = [step(left, clientX, right), step(top, clientY, bottom)];
  if (x || y) mapper.scrollBy(x, y);
  return Boolean(x || y);
}

function targetAt({ clientX, clientY }: PointerEvent): string {
  const found = document
    .elementFromPoint(clientX, clientY)
    ?.closest<HTMLElement>('[data-bulk-import-target-node], [data-bulk-import-target]');
  return found?.dataset.bulkImportTargetNode ?? found?.dataset.bulkImportTarget ?? '';
}
