import { ListenerRegistry } from './listeners';

const containerClass = 'currency-input-container';
const rightAlignedClass = `${containerClass}--right-aligned`;
const symbolClass = 'currency-symbol';

/** From the field's edge to the symbol, and from there to the text. */
export interface SymbolRoom {
  inset?: number;
  gap?: number;
}

/** The width of a text in another element's face. */
function measureText(text: string, like: Element): number {
  const { fontFamily, fontSize, fontStyle, fontWeight, letterSpacing, textTransform } = getComputedStyle(like);
  const run = document.createElement('span');
  Object.assign(run.style, { fontFamily, fontSize, fontStyle, fontWeight, letterSpacing, textTransform });
  Object.assign(run.style, { position: 'absolute', width: 'max-content', visibility: 'hidden', whiteSpace: 'pre' });
  run.textContent = text;
  document.body.append(run);
  const { width } = run.getBoundingClientRect();
  run.remove();
  return width;
}

function symbolFor(field: HTMLElement, text: string, position: { left: string; right: string }): HTMLElement {
  let container = field.parentElement;
  if (!container?.classList.contains(containerClass)) {
    container = document.createElement('div');
    container.className = containerClass;
    Object.assign(container.style, { position: 'relative', display: 'flex', flexDirection: 'row' });
    field.replaceWith(container);
    container.append(field);
  }
  let symbol = container.querySelector<HTMLElement>(`.${symbolClass}`);
  if (!symbol) {
    symbol = document.createElement('span');
    symbol.className = symbolClass;
    field.before(symbol);
  }
  Object.assign(symbol.style, position, {
    position: 'absolute',
    top: '50%',
    transform: 'translateY(-50%)',
    pointerEvents: 'none',
    whiteSpace: 'nowrap',
    zIndex: '1',
  });
  symbol.textContent = text;
  return symbol;
}

/** Shows the symbol at the field's left edge and starts the field's text behind it. */
export function placeSymbol(field: HTMLInputElement, text: string, { inset = 15, gap = 12 }: SymbolRoom = {}): void {
  const symbol = symbolFor(field, text, { left: `${inset}px`, right: '' });
  symbol.parentElement?.classList.remove(rightAlignedClass);
  // A form that is still hidden has no widths of its own.
  const width = symbol.getBoundingClientRect().width || measureText(text, symbol) || Math.max(9.21875, 8 * text.length);
  field.style.paddingLeft = `${Math.ceil(inset + width + gap)}px`;
}

/** Right-aligns the field and keeps the symbol just left of what is typed. */
export function placeSymbolBeforeText(field: HTMLInputElement, text: string, gap: number): void {
  const symbol = symbolFor(field, text, { left: '', right: '' });
  const container = symbol.parentElement!;
  container.classList.add(rightAlignedClass);
  field.style.paddingLeft = '';
  field.style.textAlign = 'right';

  const follow = () => {
    const padding = parseFloat(getComputedStyle(field).paddingRight) || 0;
    const edge = container.getBoundingClientRect().right - field.getBoundingClientRect().right;
    const offset = Math.max(0, edge + padding);
    symbol.style.right = `${Math.ceil(offset + measureText(field.value, field) + gap)}px`;
  };
  ListenerRegistry.upsertListener(field, 'input', 'attachRightAlignedSymbol::input', follow);
  ListenerRegistry.upsertListener(field, 'change', 'attachRightAlignedSymbol::change', follow);
  requestAnimationFrame(follow);
}
