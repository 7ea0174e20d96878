import { platform } from './platform/index.ts';
import { startLumeto } from './startup.ts';

void startLumeto(platform, process.argv);
