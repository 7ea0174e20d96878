import type { Guide } from '../guide';
import { graphs } from './graphs';
import { introduction, productTour, yourData } from './introduction';
import { overview } from './overview';
import { planning } from './planning';
import { settings } from './settings';
import { transactions } from './transactions';

/** In the order of the contents. */
export const guides: readonly Guide[] = [introduction, productTour, yourData, overview, transactions, graphs, planning, settings];
