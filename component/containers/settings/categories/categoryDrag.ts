import { EdgeScroll } from './edgeScroll';
import { bucketKeys, type BucketKey } from './protectedCategories';
import { letThemGlide } from './reflow';

type ListName = BucketKey | 'income';

/** Where a category stands: in which list, and behind how many others. */
export interface CategoryPlace {
  list: ListName;
  index: number;
}

interface Drag {
  card: HTMLElement;
  /** What follows the pointer, while the card itself keeps the place free. */
  ghost: HTMLElement;
  /** Income stays among itself. */
  lists: readonly ListName[];
  from: CategoryPlace;
  to: CategoryPlace;
  grip: { x: number; y: number };
}

const listElement = (name: ListName) => document.getElementById(`${name}CategoryList`)!;
/** The whole column takes a drop, its head too. */
const columnOf = (name: ListName) => listElement(name).closest<HTMLElement>('.categoryBucketColumn') ?? listElement(name);
const cardsIn = (name: ListName) => [...listElement(name).querySelectorAll<HTMLElement>('.categoryDragCard')];

function contains({ left, right, top, bottom }: DOMRect, { clientX, clientY }: MouseEvent): boolean {
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

/** Lets the mouse put categories into another order, or into another bucket. */
export class CategoryDrag {
  #drag: Drag | null = null;
  #listening = new AbortController();
  readonly #scroll = new EdgeScroll((event) => this.#follow(event));

  /** `onMove` hears of a category that was dropped elsewhere; the index counts without the category itself. */
  constructor(private readonly onMove: (from: CategoryPlace, to: CategoryPlace) => void) {}

  attachListeners(area: HTMLElement): void {
    area.addEventListener('mousedown', (event) => {
      const target = event.target as Element;
      const card = target.closest<HTMLElement>('.categoryDragCard');
      if (event.button === 0 && card && !this.#drag && !target.closest('.deleteCategory')) this.#start(card, event);
    });
  }

  /** Puts everything back. */
  cancel(): void {
    if (!this.#drag) return;
    const { card, ghost, from } = this.#drag;
    this.#drag = null;
    this.#listening.abort();
    this.#scroll.stop();
    ghost.remove();
    card.classList.remove('is-placeholder');
    const others = cardsIn(from.list).filter((other) => other !== card);
    listElement(from.list).insertBefore(card, others[from.index] ?? null);
    this.#markTarget(null);
    for (const element of [document.body, document.getElementById('settingsContainer')]) element?.classList.remove('is-category-dragging');
    numberCards(from.list === 'income' ? ['income'] : bucketKeys);
  }

  #start(card: HTMLElement, event: MouseEvent): void {
    event.preventDefault();
    const list = (card.dataset.bucket || 'income') as ListName;
    const place = { list, index: cardsIn(list).indexOf(card) };
    const { left, top, width, height } = card.getBoundingClientRect();
    const ghost = card.cloneNode(true) as HTMLElement;
    ghost.classList.add('is-drag-ghost');
    Object.assign(ghost.style, { width: `${width}px`, height: `${height}px` });
    document.body.append(ghost);
    card.classList.add('is-placeholder');
    for (const element of [document.body, document.getElementById('settingsContainer')]) element?.classList.add('is-category-dragging');

    const lists = list === 'income' ? (['income'] as const) : bucketKeys;
    this.#drag = { card, ghost, lists, from: place, to: place, grip: { x: event.clientX - left, y: event.clientY - top } };
    this.#listening = new AbortController();
    const { signal } = this.#listening;
    document.addEventListener('mousemove', (move) => this.#handleMove(move), { signal });
    document.addEventListener('mouseup', (up) => this.#drop(up), { signal });
    document.addEventListener('keydown', (key) => this.#handleKey(key), { signal, capture: true });
    this.#handleMove(event);
  }

  #handleKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    this.cancel();
  }

  #handleMove(event: MouseEvent): void {
    if (!this.#drag) return;
    const { ghost, grip } = this.#drag;
    Object.assign(ghost.style, { left: `${event.clientX - grip.x}px`, top: `${event.clientY - grip.y}px` });
    const list = this.#follow(event);
    if (list) this.#scroll.follow(listElement(list), columnOf(list), event);
    else this.#scroll.stop();
  }

  /** Frees the place under the pointer, and answers whose list it is in. */
  #follow(event: MouseEvent): ListName | undefined {
    const drag = this.#drag;
    const list = drag?.lists.find((name) => contains(columnOf(name).getBoundingClientRect(), event));
    this.#markTarget(list ?? null);
    if (!drag || !list) return list;
    const others = cardsIn(list).filter((card) => card !== drag.card);
    const below = others.findIndex((card) => {
      const { top, height } = card.getBoundingClientRect();
      return event.clientY < top + height / 2;
    });
    const index = below < 0 ? others.length : below;
    if (list === drag.to.list && index === drag.to.index) return list;
    const moving = drag.lists.flatMap((name) => [...listElement(name).children]);
    letThemGlide(moving, () => listElement(list).insertBefore(drag.card, others[index] ?? null));
    drag.to = { list, index };
    numberCards(drag.lists);
    return list;
  }

  #drop(event: MouseEvent): void {
    if (!this.#drag) return;
    const list = this.#follow(event);
    const { from, to } = this.#drag;
    this.cancel();
    if (list && (from.list !== to.list || from.index !== to.index)) this.onMove(from, to);
  }

  #markTarget(target: ListName | null): void {
    for (const name of ['income', ...bucketKeys] as const) columnOf(name).classList.toggle('is-drop-target', name === target);
  }
}

/** One number after another over all these lists; a place that is kept free has none. */
function numberCards(lists: readonly ListName[]): void {
  let number = 0;
  for (const card of lists.flatMap(cardsIn)) {
    const text = card.classList.contains('is-placeholder') ? '' : String(++number).padStart(2, '0');
    card.querySelector('.userCatIndex')!.textContent = text;
  }
}
