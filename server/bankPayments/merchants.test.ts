import { expect, test } from 'vitest';
import { readableName } from './merchants';

test.each([
  ['SUMUP *RED LION', 'Red Lion'],
  ['ZETTLE_*KILN & CLAY', 'Kiln & Clay'],
  ['M&S SIMPLY FOOD', 'M&S Simply Food'],
  ["SAINSBURY'S", "Sainsbury's"],
  ['WAGAMAMA.CO.UK', 'Wagamama.co.uk'],
  ['J.P. MORGAN-SMITH', 'J.P. Morgan-Smith'],
  ['ACME* 4K2HS81', 'Acme* 4k2hs81'],
  ['Café de Flore', 'Café de Flore'],
])('%s is %s in the ledger', (said, name) => expect(readableName(said)).toBe(name));
