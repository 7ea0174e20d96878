import type { Markup } from '#core/markup';

export interface Example {
  /** Names the section in the address, as in `#charts`. */
  id: string;
  title: string;
  markup: () => Markup;
  /** Runs once the markup stands in the page. */
  start?: () => void | Promise<void>;
}
