import { initAppearance } from '#core/appearance/appearance';
import { bootRenderer } from './boot/boot';

void initAppearance();
void bootRenderer();
