import type { ImportSession, Position } from '../session/importSession';
import { getHeaderById, getMiddleBlock } from '../session/items';
import { getHeaderBlockTransform, getMiddleBlockTransform } from './blockTemplates';
import { getHeaderBlockPosition } from './canvasLayout';

const keySteps: Record<string, Position> = {
  ArrowLeft: { x: -10, y: 0 },
  ArrowRight: { x: 10, y: 0 },
  ArrowUp: { x: 0, y: -10 },
  ArrowDown: { x: 0, y: 10 },
};

/** One block on its way over the canvas. */
interface Move {
  element: HTMLElement;
  origin: Position;
  show(position: Position): void;
  save(position: Position): void;
}

/** Moves blocks by their grips, with the pointer or the arrow keys. */
export class BlockMoves {
  constructor(
    private readonly getSession: () => ImportSession,
    private readonly onMove: () => void,
  ) {}

  attach(list: HTMLElement): void {
    list.addEventListener('pointerdown', (event) => {
      const move = event.button === 0 ? this.#begin(event.target, list) : null;
      if (move) this.#follow(event, move, list);
    });
    list.addEventListener('keydown', (event) => {
      const step = keySteps[event.key];
      const move = step && this.#begin(event.target, list);
      if (!move) return;
      event.preventDefault();
      const position = this.#keepInside(move, { x: move.origin.x + step.x, y: move.origin.y + step.y }, list);
      move.show(position);
      move.save(position);
      this.onMove();
    });
  }

  #follow(start: PointerEvent, move: Move, list: HTMLElement): void {
    start.preventDefault();
    const listening = new AbortController();
    let position = move.origin;
    move.element.classList.add('isDraggingBlock');
    const end = (event: PointerEvent) => {
      if (event.pointerId !== start.pointerId) return;
      listening.abort();
      move.element.classList.remove('isDraggingBlock');
      if (event.type === 'pointercancel') move.show(move.origin);
      else if (position !== move.origin) move.save(position);
      this.onMove();
    };
    window.addEventListener(
      'pointermove',
      (event) => {
        if (event.pointerId !== start.pointerId) return;
        const wanted = { x: move.origin.x + event.clientX - start.clientX, y: move.origin.y + event.clientY - start.clientY };
        position = this.#keepInside(move, wanted, list);
        move.show(position);
        this.onMove();
      },
      { signal: listening.signal },
    );
    window.addEventListener('pointerup', end, { signal: listening.signal });
    window.addEventListener('pointercancel', end, { signal: listening.signal });
  }

  /** From where it is seen, which a narrow window may have shifted. */
  #begin(target: EventTarget | null, list: HTMLElement): Move | null {
    const move = this.#find(target);
    return move && { ...move, origin: this.#keepInside(move, move.origin, list) };
  }

  #find(target: EventTarget | null): Move | null {
    const grip = target instanceof Element ? target.closest<HTMLElement>('.bulkImportGrip') : null;
    const element = grip?.closest<HTMLElement>('[data-bulk-import-header-block], [data-bulk-import-condition-block]');
    if (!grip || !element) return null;
    const session = this.getSession();
    const header = getHeaderById(session, grip.dataset.bulkImportHeaderDrag ?? '');
    if (header) {
      return {
        element,
        origin: getHeaderBlockPosition(session, header),
        show: (position) => (element.style.transform = getHeaderBlockTransform(position)),
        save: (position) => (header.position = position),
      };
    }
    const block = getMiddleBlock(session, grip.dataset.bulkImportConditionDrag ?? '');
    if (!block) return null;
    return {
      element,
      origin: block.position,
      show: (position) => (element.style.transform = getMiddleBlockTransform(position)),
      save: (position) => {
        block.position = position;
        // From now on it stands where the user put it.
        if ('autoAlignTarget' in block) block.autoAlignTarget = '';
      },
    };
  }

  #keepInside({ element }: Move, { x, y }: Position, list: HTMLElement): Position {
    const isMiddle = element.dataset.bulkImportConditionBlock !== undefined;
    const room = list.clientWidth - element.offsetWidth;
    const [left, right] = isMiddle ? [-room / 2, room / 2] : [0, room];
    return {
      x: Math.min(Math.max(x, left), Math.max(left, right)),
      y: Math.min(Math.max(y, 0), Math.max(0, list.clientHeight - element.offsetHeight)),
    };
  }
}
