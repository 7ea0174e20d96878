import { html, type Markup } from '#core/markup';
import type { SavedMapping } from '#domain/savedMapping';
import { layOutPicture, pictureWidth, type PictureBox } from './pictureLayout';

const margin = 28;
const letterWidth = 9.5;

/** The mapping in small, as it was drawn. Its colours are those of the theme. */
export function mappingPicture(saved: SavedMapping): Markup {
  const { boxes, lines, height } = layOutPicture(saved);
  const curves = lines.map(({ from, to }) => {
    const middle = (from.x + to.x) / 2;
    return html`<path d="M${from.x} ${from.y}C${middle} ${from.y} ${middle} ${to.y} ${to.x} ${to.y}"></path>`;
  });
  const dots = lines.flatMap(({ from, to }) => [from, to]).map(({ x, y }) => html`<circle cx="${x}" cy="${y}" r="6"></circle>`);
  const view = [-margin, -margin, pictureWidth + 2 * margin, height + 2 * margin].join(' ');
  return html`<svg class="bulkImportPicture" viewBox="${view}" aria-hidden="true">${curves}${boxes.map(box)}${dots}</svg>`;
}

function box({ x, y, width, height, title, rows, isConnected, isTarget }: PictureBox): Markup {
  const middle = y + (rows.length ? 18 : height / 2) + 6;
  const [textX, anchor] = isTarget ? [x + width - 14, 'end'] : [x + 14, 'start'];
  const values = rows.map((row, index) => html`<text class="muted" x="${textX}" y="${middle + 33 + index * 32}">${fit(row, width)}</text>`);
  return html`<g class="${isConnected ? 'isConnected' : ''}">
    <rect x="${x}" y="${y}" width="${width}" height="${height}" rx="9"></rect>
    <text x="${textX}" y="${middle}" text-anchor="${anchor}">${fit(title, width)}</text>
    ${values}
  </g>`;
}

function fit(text: string, width: number): string {
  const most = Math.floor((width - 28) / letterWidth);
  return text.length > most ? `${text.slice(0, most - 1).trimEnd()}…` : text;
}
