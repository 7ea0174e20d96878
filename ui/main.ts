import { bootRenderer } from './boot/boot';

void bootRenderer();
