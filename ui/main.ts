import { initAppearance } from '#core/appearance';
import { bootRenderer } from './boot/boot';

void initAppearance();
void bootRenderer();
